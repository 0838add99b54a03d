/*
 * Asks for the audience and the slogan of an advertisement and writes each answer to the draft as
 * a patch of one field. Both may stay empty, since isStepComplete lets 'tvc-optional' pass without
 * looking at the draft. The audience field also gets a translated demo text besides its
 * placeholder.
 */
import { useTranslation } from '../../../language';
import { Field, TextField } from '../../../widgets';
import { DemoTextarea } from '../controls/DemoTextarea';
import { StepHeading } from '../controls/StepHeading';
import type { StepProps } from '../StepProps';

export function TvcOptionalStep({ draft, change }: StepProps) {
  const { t } = useTranslation();
  return (
    <>
      <StepHeading
        title={t('createProject.tvc.optionalStep.title')}
        text={t('createProject.tvc.optionalStep.desc')}
      />
      <Field label={t('createProject.tvc.audience')}>
        <DemoTextarea
          autoFocus
          rows={2}
          placeholder={t('createProject.tvc.audiencePlaceholder')}
          demo={t('createProject.tvc.audienceDemo')}
          value={draft.tvcAudience}
          onChange={(tvcAudience) => change({ tvcAudience })}
        />
      </Field>
      <TextField
        label={t('createProject.tvc.slogan')}
        placeholder={t('createProject.tvc.sloganPlaceholder')}
        value={draft.tvcSlogan}
        onChange={(tvcSlogan) => change({ tvcSlogan })}
      />
    </>
  );
}
