/*
 * Asks whether the project is a single video or a series, and for a series how many episodes it
 * has and what they are called. All of it lives in the draft. The count decides how many title
 * fields appear, but changing it leaves the titles alone.
 */
import { Film, ListVideo } from 'lucide-react';
import { isValidEpisodeCount, MAX_EPISODES } from '../../../../common/series';
import { useTranslation } from '../../../language';
import { Input, TextField } from '../../../widgets';
import { RadioCards } from '../controls/RadioCards';
import { StepHeading } from '../controls/StepHeading';
import type { StepProps } from '../StepProps';

/** A slip of the finger asks for a million titles. */
const MAX_TITLE_FIELDS = 100;

/**
 * The count and titles are hidden for a single video, not reset, so they return when the user goes
 * back to a series.
 */
export function SeriesStep({ draft, change }: StepProps) {
  const { t } = useTranslation();
  const { seriesMode, episodeCount } = draft;
  return (
    <>
      <StepHeading title={t('createProject.series.title')} text={t('createProject.series.desc')} />
      <RadioCards
        label={t('createProject.series.title')}
        value={seriesMode}
        onChoose={(mode) => change({ seriesMode: mode })}
        cards={[
          {
            id: 'single',
            label: t('createProject.series.single'),
            text: t('createProject.series.singleDesc'),
            icon: Film,
          },
          {
            id: 'multi',
            label: t('createProject.series.multi'),
            text: t('createProject.series.multiDesc', { max: MAX_EPISODES }),
            icon: ListVideo,
          },
        ]}
      />
      {seriesMode === 'multi' && (
        <>
          <TextField
            label={t('createProject.series.episodeCount')}
            type="number"
            className="create-project-wizard__number"
            min={1}
            max={MAX_EPISODES}
            aria-invalid={!isValidEpisodeCount(episodeCount)}
            // An emptied field counts as none, and stays empty for the next number.
            value={String(episodeCount || '')}
            onChange={(typed) => {
              // An empty field gives Number('') = 0, which is stored.
              const count = Number(typed);
              // 1.5 or -2 leaves the draft as it was. A whole number above the maximum is stored
              // and marked invalid, so the user sees what was typed.
              if (Number.isInteger(count) && count >= 0) change({ episodeCount: count });
            }}
          />
          <EpisodeTitles draft={draft} change={change} />
        </>
      )}
    </>
  );
}

function EpisodeTitles({ draft: { episodeCount, episodeTitles }, change }: StepProps) {
  const { t } = useTranslation();
  const label = t('createProject.series.episodeTitles');

  // Builds a new list and fills gaps with empty titles: typing 'Sea' for episode 3 into an empty
  // list gives ['', '', 'Sea']. Titles beyond the position are kept, also those that a lowered
  // count hides at the moment.
  function setTitle(position: number, title: string) {
    const titles = Array.from({ length: Math.max(episodeTitles.length, position) }, (_, at) =>
      at === position - 1 ? title : (episodeTitles[at] ?? ''),
    );
    change({ episodeTitles: titles });
  }

  // A count of 0 gives no positions, and then the whole fieldset is left out.
  const positions = Array.from({ length: Math.min(episodeCount, MAX_TITLE_FIELDS) }, (_, at) => at + 1);
  if (positions.length === 0) return null;
  return (
    <fieldset className="create-project-wizard__titles">
      <legend className="tl-field__label">{label}</legend>
      {positions.map((position) => (
        <span key={position} className="create-project-wizard__episode">
          <span aria-hidden>{position}</span>
          <Input
            aria-label={`${label} ${position}`}
            value={episodeTitles[position - 1] ?? ''}
            onChange={(event) => setTitle(position, event.target.value)}
          />
        </span>
      ))}
    </fieldset>
  );
}
