/*
 * Offers the pickers that belong to the draft's project type and writes what was picked back into
 * the draft. Each type has its own fields there, so its files do not mix with those of another
 * type. Pickers work with lists, while a field for a single photo or logo holds one file or
 * undefined; the step converts between the two in both directions.
 */
import {
  INFO_FEED_MAX_IMAGES,
  TVC_MAX_PRODUCT_FILES,
  TVC_MAX_STYLE_REFERENCES,
} from '../../../../common/createProject';
import { useTranslation } from '../../../language';
import { MediaPicker } from '../controls/MediaPicker';
import { StepHeading } from '../controls/StepHeading';
import type { StepProps } from '../StepProps';

/** Media of the user's own, all of it optional. */
export function MediaStep(props: StepProps) {
  const { t } = useTranslation();
  const { projectType } = props.draft;
  // An advertisement has its own heading; the other types share one.
  const texts = projectType === 'tvc' ? 'createProject.tvc.mediaStep' : 'createProject.mediaStep';
  return (
    <>
      <StepHeading title={t(`${texts}.title`)} text={t(`${texts}.desc`)} />
      <div className="create-project-wizard__media">
        {projectType === 'info-feed' && <InfoFeedMedia {...props} />}
        {projectType === 'talking-head' && <TalkingHeadMedia {...props} />}
        {projectType === 'tvc' && <TvcMedia {...props} />}
      </div>
    </>
  );
}

/**
 * The whole list is replaced at each change, so a removed picture leaves the draft too.
 */
function InfoFeedMedia({ draft, change }: StepProps) {
  const { t } = useTranslation();
  return (
    <MediaPicker
      label={t('createProject.infoFeed.media')}
      hint={t('createProject.infoFeed.mediaHint')}
      accept="image/*"
      maxFiles={INFO_FEED_MAX_IMAGES}
      files={draft.productFiles}
      onChange={(productFiles) => change({ productFiles })}
    />
  );
}

/**
 * Both fields hold one file. The pattern `[personPhoto]` takes the first of the list, and an
 * emptied list gives undefined, which clears the field in the draft.
 */
function TalkingHeadMedia({ draft, change }: StepProps) {
  const { t } = useTranslation();
  return (
    <>
      <MediaPicker
        label={t('createProject.talkingHead.photo')}
        hint={t('createProject.talkingHead.photoHint')}
        accept="image/*"
        files={listOf(draft.personPhoto)}
        onChange={([personPhoto]) => change({ personPhoto })}
      />
      <MediaPicker
        label={t('createProject.talkingHead.productPhoto')}
        hint={t('createProject.talkingHead.productPhotoHint')}
        accept="image/*"
        files={listOf(draft.talkingHeadProductPhoto)}
        onChange={([talkingHeadProductPhoto]) => change({ talkingHeadProductPhoto })}
      />
    </>
  );
}

/**
 * Product media and style references may be videos as well, each with a limit of its own. The logo
 * has to be a picture and is kept as a single file.
 */
function TvcMedia({ draft, change }: StepProps) {
  const { t } = useTranslation();
  return (
    <>
      <MediaPicker
        label={t('createProject.tvc.media')}
        hint={t('createProject.tvc.mediaHintShort')}
        accept="image/*,video/*"
        maxFiles={TVC_MAX_PRODUCT_FILES}
        files={draft.tvcProductFiles}
        onChange={(tvcProductFiles) => change({ tvcProductFiles })}
      />
      <MediaPicker
        label={t('createProject.tvc.logo')}
        hint={t('createProject.tvc.logoHintShort')}
        accept="image/*"
        files={listOf(draft.tvcLogoFile)}
        onChange={([tvcLogoFile]) => change({ tvcLogoFile })}
      />
      <MediaPicker
        label={t('createProject.tvc.styleRef')}
        hint={t('createProject.tvc.styleRefHintShort')}
        accept="image/*,video/*"
        maxFiles={TVC_MAX_STYLE_REFERENCES}
        files={draft.tvcStyleRefFiles}
        onChange={(tvcStyleRefFiles) => change({ tvcStyleRefFiles })}
      />
    </>
  );
}

/**
 * Undefined must become an empty list, not a list with undefined in it, which the picker would
 * count as a file.
 */
function listOf(file: File | undefined): File[] {
  return file ? [file] : [];
}
