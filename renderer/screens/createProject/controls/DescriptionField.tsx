/*
 * The description field of the wizard, whose label, placeholder and demo depend on the project
 * type. Until a type is chosen, it uses the wording for 'general'. Edits go straight to the draft
 * through `change`.
 */
import {
  descriptionDemoKey,
  descriptionLabelKey,
  descriptionPlaceholderKey,
} from '../../../../common/createProject';
import { useTranslation } from '../../../language';
import { Field } from '../../../widgets';
import type { StepProps } from '../StepProps';
import { DemoTextarea } from './DemoTextarea';

export function DescriptionField({
  draft: { projectType = 'general', description },
  change,
  rows = 4,
}: StepProps & { rows?: number }) {
  const { t } = useTranslation();
  // Without a demo key, nothing is translated and the plain placeholder shows.
  const demoKey = descriptionDemoKey(projectType);
  return (
    <Field label={t(descriptionLabelKey(projectType))}>
      <DemoTextarea
        rows={rows}
        placeholder={t(descriptionPlaceholderKey(projectType))}
        demo={demoKey && t(demoKey)}
        value={description}
        onChange={(text) => change({ description: text })}
      />
    </Field>
  );
}
