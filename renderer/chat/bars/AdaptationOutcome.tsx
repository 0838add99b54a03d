/*
 * Compares the open project with the values in a question's payload and shows episodes, genre and
 * cuts as rows, with a warning that names the episodes to be dropped. It only reads: nothing here
 * changes the project or answers the question. The payload is of unknown shape, so its fields are
 * checked before use.
 */
import { shortDramaGenreName } from '../../../common/createProject';
import { isPlainObject, textOf } from '../../../common/json';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import { Notice } from '../../widgets';
import './AdaptationOutcome.css';

interface AdaptationOutcomeProps {
  projectId: string;
  /** The question as its tool has put it. */
  payload: unknown;
}

/** What the suggestion would make of the series, and which episodes it would cost. */
export function AdaptationOutcome({ projectId, payload }: AdaptationOutcomeProps) {
  const { t } = useTranslation();
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`chat.adaptationConfirm.${key}`, values);
  // A question of a project that is not the active one finds nothing here and renders nothing,
  // instead of being compared with another series.
  const project = useProjectStore(({ activeProject }) =>
    activeProject?.id === projectId ? activeProject : undefined,
  );
  const asked = isPlainObject(payload) ? payload : {};
  // A question that waited through an update of the studio does not know them yet.
  if (!project || typeof asked.episodeCount !== 'number') return null;

  const { episodes = [], shortDramaProfile = {} } = project;
  const genre = shortDramaGenreName(
    { genrePlaybookId: textOf(asked.genrePlaybookId), genre: textOf(asked.genre) },
    t,
  );
  const rows = [
    [text('episodes'), change(episodes.length, asked.episodeCount)],
    [t('shortDrama.overview.genre'), change(shortDramaGenreName(shortDramaProfile, t), genre)],
    [text('cuts'), textOf(asked.cutSummary)],
  ];
  // Episodes are dropped from the end, by their place in the array and not by episodeNumber: of 5
  // with a count of 3 the last two go. A count of 5 or more leaves this empty, and the warning
  // away.
  const dropped = episodes.slice(asked.episodeCount);
  return (
    <>
      <dl className="adaptation-outcome">
        {rows.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {dropped.length > 0 && (
        <Notice tone="warning">
          {text('drops', {
            titles: dropped.map(({ episodeNumber, title }) => `${episodeNumber} ${title}`).join(text('and')),
          })}
        </Notice>
      )}
    </>
  );
}

/**
 * From 5 to 3 gives "5 → 3"; an equal or missing new value shows just the old one.
 */
function change(before: string | number | undefined, after: string | number | undefined): string {
  return before === after || after === undefined ? `${before ?? ''}` : `${before ?? ''} → ${after}`;
}
