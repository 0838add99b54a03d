import type { ProjectRecord } from '../../common/project';
import type { EpisodeSummary } from '../../common/series';
import type { IpcResult } from '../envelope';

/** The changed record of the project, and the episode as it stands there. */
type ChangedEpisode = IpcResult<{ project: ProjectRecord; episode: EpisodeSummary }>;

export interface SeriesRequests {
  /** The new episode becomes the active one. */
  'series:addEpisode': {
    ask: { projectId: string; title: string; logline?: string };
    answer: ChangedEpisode;
  };
  'series:renameEpisode': {
    ask: { projectId: string; episodeId: string; title: string };
    answer: ChangedEpisode;
  };
}
