/*
 * Asks for the topic, description and aspect ratio, and for an info-feed project also for the
 * platforms to publish on. The step holds no state: its controls show the draft and send their
 * changes back through `change`.
 */
import { PUBLISH_PLATFORMS } from '../../../../common/project';
import { ASPECT_RATIOS } from '../../../../common/visualSpec';
import { useTranslation } from '../../../language';
import { AspectRatioGroup } from '../controls/AspectRatioGroup';
import { DescriptionField } from '../controls/DescriptionField';
import { ToggleChips } from '../controls/OptionChips';
import { StepHeading } from '../controls/StepHeading';
import { TopicField } from '../controls/TopicField';
import type { StepProps } from '../StepProps';

/**
 * The ratio travels with `ratioFrom: 'user'` in one change. Without that mark, the brief of a
 * later breakdown could replace the user's choice. The other fields need no such mark.
 */
export function DetailsStep({ draft, change }: StepProps) {
  const { t } = useTranslation();
  return (
    <>
      <StepHeading title={t('createProject.detailsStep.title')} text={t('createProject.detailsStep.desc')} />
      <TopicField draft={draft} change={change} />
      <DescriptionField draft={draft} change={change} />
      <AspectRatioGroup
        label={t('createProject.aspectRatio')}
        hint={t('createProject.aspectRatioHint')}
        ratios={ASPECT_RATIOS}
        value={draft.aspectRatio}
        onChange={(aspectRatio) => change({ aspectRatio, ratioFrom: 'user' })}
      />
      {draft.projectType === 'info-feed' && (
        <ToggleChips
          label={t('createProject.infoFeed.publishPlatform')}
          hint={t('createProject.infoFeed.publishPlatformHint')}
          options={PUBLISH_PLATFORMS}
          labelOf={(id) => t(`createProject.platforms.${id}`)}
          value={draft.publishPlatforms}
          onChange={(publishPlatforms) => change({ publishPlatforms })}
        />
      )}
    </>
  );
}
