/*
 * Turns a project id and an optional episode id into the folder that a request works in. The ids
 * are checked before they become parts of a path.
 */
import { join } from 'node:path';
import { assertResolvableEpisodeId, isSeriesWorkspace, type SeriesFields } from '../../../common/series';

/** The folder whose canvas and composition a request means. */
export interface WorkspaceScope {
  root: string;
  /** "series" is the root of a series addressed without an episode. */
  scope: 'single' | 'series' | 'episode';
  episodeId?: string;
  /**
   * Differs from `root` only for an episode.
   */
  seriesRoot: string;
}

export function resolveWorkspaceScope(
  projectsDir: string,
  projectId: string,
  seriesMode: SeriesFields['seriesMode'],
  episodes: SeriesFields['episodes'],
  episodeId?: string,
): WorkspaceScope {
  const project = { seriesMode, episodes };
  // A separator or ".." in the id could lead `join` out of the projects folder.
  if (!projectId || /[/\\]|\.\./.test(projectId)) throw new Error(`Invalid projectId: ${projectId}`);
  const seriesRoot = join(projectsDir, projectId);
  // Outside a series an episode id is ignored, not refused.
  if (!isSeriesWorkspace(project)) return { root: seriesRoot, scope: 'single', seriesRoot };
  if (!episodeId) return { root: seriesRoot, scope: 'series', seriesRoot };
  // Has to come before the `join`, which would accept an unknown episode.
  assertResolvableEpisodeId(project, episodeId);
  return { root: join(seriesRoot, 'episodes', episodeId), scope: 'episode', episodeId, seriesRoot };
}
