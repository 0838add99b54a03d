import { DEFAULT_EXPORT_PATH } from '../../../common/compositions';
import { isSeriesWorkspace, resolveRoutableEpisodeId, type SeriesFields } from '../../../common/series';
import { resolveWorkspaceScope } from '../../projects';
import { buildWorkspaceSnapshot, COMPOSITION_FILE, type WorkspaceSnapshot } from './WorkspaceSnapshot';

export interface ZeravuraruWorkspace {
  /** The folder to work in. */
  projectDir: string;
  seriesRoot: string;
  episodeId?: string;
  scope: 'single' | 'episode';
}

/**
 * The workspace that a window or an agent means. Without an episode a series goes to its active or first one; throws
 * when it has no such episode.
 */
export function resolveZeravuraruIpcWorkspace({
  project,
  projectsDir,
  episodeId: requested,
}: {
  project: SeriesFields & { id: string };
  projectsDir: string;
  episodeId?: string;
}): ZeravuraruWorkspace {
  const { id, seriesMode, episodes } = project;
  const episodeId = episodeOf(project, requested);
  const { root, seriesRoot, scope } = resolveWorkspaceScope(projectsDir, id, seriesMode, episodes, episodeId);
  if (scope === 'series') throw new Error('episodeId is required for seriesMode=multi projects');
  return { projectDir: root, seriesRoot, episodeId, scope };
}

export interface ZeravuraruToolContext
  extends Pick<WorkspaceSnapshot, 'projectId' | 'episodeId' | 'workspaceRoot' | 'seriesRoot' | 'scope'> {
  /** Relative to the workspace, as is `exportPath`. */
  compositionPath: string;
  exportPath: string;
  snapshot: WorkspaceSnapshot;
}

/** What the tools that change a composition start from. */
export function resolveZeravuraruToolContext(
  project: SeriesFields,
  projectId: string,
  projectsDir: string,
  requestedEpisodeId?: string,
): ZeravuraruToolContext {
  const { seriesMode, episodes } = project;
  const episodeId = episodeOf(project, requestedEpisodeId);
  const snapshot = buildWorkspaceSnapshot(projectId, projectsDir, seriesMode, episodes, episodeId);
  const { workspaceRoot, seriesRoot, scope } = snapshot;
  return {
    projectId,
    ...(episodeId && { episodeId }),
    workspaceRoot,
    seriesRoot,
    scope,
    compositionPath: COMPOSITION_FILE,
    exportPath: DEFAULT_EXPORT_PATH,
    snapshot,
  };
}

function episodeOf(project: SeriesFields, requested: string | undefined): string | undefined {
  if (!isSeriesWorkspace(project)) return undefined;
  return requested ?? resolveRoutableEpisodeId(project);
}
