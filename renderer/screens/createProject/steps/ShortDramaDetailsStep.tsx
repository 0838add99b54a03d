/*
 * Renders the story questions of a short drama: topic, logline, source material, genre, episode
 * length and platform. The component holds no state of its own. Each field shows a value of the
 * draft and hands change a patch with just the field that was edited, so the draft comes back
 * through the props with the new value. Whether the user may go on is decided in isStepComplete,
 * which wants a topic, a logline and a genre here, but doesn't look at episode length or platform.
 */
import {
  SHORT_DRAMA_EPISODE_DURATIONS,
  SHORT_DRAMA_GENRES,
  SHORT_DRAMA_PLATFORMS,
  shortDramaGenreLabelKey,
  shortDramaPlatformLabelKey,
} from '../../../../common/createProject';
import { useTranslation } from '../../../language';
import { Field, TextArea, TextField } from '../../../widgets';
import { OptionChips } from '../controls/OptionChips';
import { SourceMaterialField } from '../controls/SourceMaterialField';
import { StepHeading } from '../controls/StepHeading';
import { TopicField } from '../controls/TopicField';
import type { StepProps } from '../StepProps';

export function ShortDramaDetailsStep({ draft, change }: StepProps) {
  const { t } = useTranslation();
  // The free genre field is mounted only while the genre is 'custom', and it takes the focus as it
  // appears. Choosing another genre patches genrePlaybookId alone, so words typed before stay in
  // customGenre, and isShortDramaDetailsValid reads them only for 'custom'. An episode length of
  // 60 is labelled "60s".
  return (
    <>
      <StepHeading
        title={t('createProject.shortDrama.detailsStep.title')}
        text={t('createProject.shortDrama.detailsStep.desc')}
      />
      <TopicField draft={draft} change={change} />
      <Field label={t('createProject.shortDrama.logline')}>
        <TextArea
          rows={3}
          placeholder={t('createProject.shortDrama.loglinePlaceholder')}
          value={draft.logline}
          onChange={(event) => change({ logline: event.target.value })}
        />
      </Field>
      <SourceMaterialField
        value={draft.sourceMaterial}
        onChange={(sourceMaterial) => change({ sourceMaterial })}
      />
      <OptionChips
        label={t('createProject.shortDrama.genre')}
        options={SHORT_DRAMA_GENRES}
        labelOf={(id) => t(shortDramaGenreLabelKey(id))}
        value={draft.genrePlaybookId}
        onChange={(genrePlaybookId) => change({ genrePlaybookId })}
      />
      {draft.genrePlaybookId === 'custom' && (
        <TextField
          label={t('createProject.shortDrama.customGenreLabel')}
          autoFocus
          placeholder={t('createProject.shortDrama.customGenrePlaceholder')}
          value={draft.customGenre}
          onChange={(customGenre) => change({ customGenre })}
        />
      )}
      <div className="create-project-wizard__row">
        <OptionChips
          label={t('createProject.shortDrama.episodeDuration')}
          options={SHORT_DRAMA_EPISODE_DURATIONS}
          labelOf={(seconds) => `${seconds}s`}
          value={draft.episodeDurationSec}
          onChange={(episodeDurationSec) => change({ episodeDurationSec })}
        />
        <OptionChips
          label={t('createProject.shortDrama.platform')}
          options={SHORT_DRAMA_PLATFORMS}
          labelOf={(id) => t(shortDramaPlatformLabelKey(id))}
          value={draft.platform}
          onChange={(platform) => change({ platform })}
        />
      </div>
    </>
  );
}
