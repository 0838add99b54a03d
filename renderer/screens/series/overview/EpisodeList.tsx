/*
 * Lists the episodes of a project in their stored order, each as one button that opens it. Tone,
 * label and step marks come from the shared progress hook, asked by episode id; the project record
 * gives only number and title.
 */
import { useNavigate } from 'react-router';
import type { ProjectRecord } from '../../../../common/project';
import { useTranslation } from '../../../language';
import { openEpisode, useEpisodeProgress } from '../../../stores';

/** How far each episode is. The whole row opens its canvas. */
export function EpisodeList({ project }: { project: ProjectRecord }) {
  // A project without an `episodes` field counts as one with none: the empty text shows, and the
  // progress heading is left out.
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { id: projectId, episodes = [] } = project;
  const progress = useEpisodeProgress(projectId, episodes.length);
  return (
    <section>
      <header className="series-episodes__head">
        <h3>{t('seriesNavigator.episodes')}</h3>
        {episodes.length > 0 && <span>{t('seriesNavigator.episodeProgress')}</span>}
      </header>
      {episodes.length === 0 && (
        <p className="series-episodes__empty">{t('series.overview.emptyEpisodes')}</p>
      )}
      <ol className="series-episodes">
        {episodes.map(({ id, episodeNumber, title }) => {
          const tone = progress.getEpisodeProgressTone(id);
          // An episode with no progress entry yet gets 4 marks, none of them done. With 2 of 4
          // completed, steps 0 and 1 carry `data-done`; for the others `|| undefined` drops the
          // attribute altogether. The marks are hidden from screen readers, which get the progress
          // label instead.
          const { completed = 0, total = 4 } = progress.episodeProgress[id] ?? {};
          return (
            <li key={id}>
              <button
                type="button"
                className={`series-episode series-episode--${tone}`}
                onClick={() => void openEpisode(projectId, id, navigate)}
              >
                <span className="series-episode__number">{episodeNumber}</span>
                <span className="series-episode__title tl-one-line" title={title}>
                  {title}
                </span>
                <span className="series-episode__steps" aria-hidden="true">
                  {Array.from({ length: total }, (_, step) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: the marks are all alike
                    <i key={step} data-done={step < completed || undefined} />
                  ))}
                </span>
                <span className={`series-overview-progress series-overview-progress--${tone}`}>
                  {progress.getEpisodeProgressLabel(id)}
                </span>
                <span className="series-episode__open">{t('series.overview.viewDetails')}</span>
              </button>
            </li>
          );
        })}
      </ol>
    </section>
  );
}
