import { useTranslation } from '../../../language';
import { Field } from '../../../widgets';
import { FIELD_TEXTS } from '../fieldTexts';
import type { StepProps } from '../StepProps';
import { DemoTextArea } from './DemoTextArea';

export function DescriptionField({
  draft: { projectType = 'general', description },
  change,
  rows = 4,
}: StepProps & { rows?: number }) {
  const { t } = useTranslation();
  const { description: key, demo } = FIELD_TEXTS[projectType];
  return (
    <Field label={t(`${key}`)}>
      <DemoTextArea
        rows={rows}
        placeholder={t(`${key}Placeholder`)}
        demo={demo && t(demo)}
        value={description}
        onChange={(text) => change({ description: text })}
      />
    </Field>
  );
}
