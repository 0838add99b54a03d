/*
 * Collects what an advertisement can't do without: topic, description, goal, duration, aspect
 * ratio and tone. Values come from the draft and go back through change, one field at a time. The
 * lists of options are shared constants, and their ids are what the draft stores, while the words
 * shown are looked up by id. In isStepComplete all of these but the aspect ratio must be given
 * before the user may go on.
 */
import { TVC_ASPECT_RATIOS, TVC_DURATIONS, TVC_GOALS, TVC_TONES } from '../../../../common/createProject';
import { useTranslation } from '../../../language';
import { Input } from '../../../widgets';
import { AspectRatioGroup } from '../controls/AspectRatioGroup';
import { DescriptionField } from '../controls/DescriptionField';
import { OptionChips } from '../controls/OptionChips';
import { StepHeading } from '../controls/StepHeading';
import { TopicField } from '../controls/TopicField';
import type { StepProps } from '../StepProps';

export function TvcRequiredStep({ draft, change }: StepProps) {
  const { t } = useTranslation();
  // Goal and tone ids become part of a translation key, so a new id in TVC_GOALS or TVC_TONES
  // needs its own entry in the language texts. The field for a tone in the user's own words exists
  // only for 'custom', where hasAdvertisementBrief refuses a blank one.
  return (
    <>
      <StepHeading
        title={t('createProject.tvc.requiredStep.title')}
        text={t('createProject.tvc.requiredStep.desc')}
      />
      <div className="create-project-wizard__row">
        <TopicField draft={draft} change={change} />
        <DescriptionField draft={draft} change={change} rows={2} />
      </div>
      <OptionChips
        label={t('createProject.tvc.goal')}
        options={TVC_GOALS}
        labelOf={(id) => t(`createProject.tvc.goals.${id}`)}
        value={draft.tvcGoal}
        onChange={(tvcGoal) => change({ tvcGoal })}
      />
      <div className="create-project-wizard__row">
        <OptionChips
          label={t('createProject.tvc.duration')}
          options={TVC_DURATIONS}
          value={draft.tvcDuration}
          onChange={(tvcDuration) => change({ tvcDuration })}
        />
        <AspectRatioGroup
          label={t('createProject.tvc.aspectRatio')}
          ratios={TVC_ASPECT_RATIOS}
          value={draft.tvcAspectRatio}
          onChange={(tvcAspectRatio) => change({ tvcAspectRatio })}
        />
      </div>
      <OptionChips
        label={t('createProject.tvc.tone')}
        options={TVC_TONES}
        labelOf={(id) => t(`createProject.tvc.tones.${id}`)}
        value={draft.tvcTone}
        onChange={(tvcTone) => change({ tvcTone })}
      />
      {draft.tvcTone === 'custom' && (
        <Input
          autoFocus
          aria-label={t('createProject.tvc.tone')}
          placeholder={t('createProject.tvc.customTonePlaceholder')}
          value={draft.tvcCustomTone}
          onChange={(event) => change({ tvcCustomTone: event.target.value })}
        />
      )}
    </>
  );
}
