import { DEFAULT_EXPORT_PATH } from '../../../common/compositions';
import { isSeriesWorkspace, resolveRoutableEpisodeId, type SeriesFields } from '../../../common/series';
import { resolveWorkspaceScope } from '../../projects';
import { buildWorkspaceSnapshot, COMPOSITION_FILE, type WorkspaceSnapshot } from './WorkspaceSnapshot';

export interface WorkspaceQuestion {
  /** The name of its folder, whatever the record calls itself. */
  projectId: string;
  project: SeriesFields;
  projectsDir: string;
  /** Without one a series goes to its active or first episode. */
  episodeId?: string;
}

export interface ZeravuraruWorkspace {
  /** The folder to work in. */
  projectDir: string;
  seriesRoot: string;
  episodeId?: string;
  scope: 'single' | 'episode';
}

/** The workspace that a window or an agent means. Throws when a series has no such episode. */
export function resolveZeravuraruIpcWorkspace(question: WorkspaceQuestion): ZeravuraruWorkspace {
  const episodeId = episodeOf(question);
  const place = resolveWorkspaceScope({ ...question.project, ...question, episodeId });
  if (place.scope === 'series') throw new Error('episodeId is required for seriesMode=multi projects');
  return { projectDir: place.root, seriesRoot: place.seriesRoot, episodeId, scope: place.scope };
}

export interface ZeravuraruToolContext
  extends Pick<WorkspaceSnapshot, 'projectId' | 'episodeId' | 'workspaceRoot' | 'seriesRoot' | 'scope'> {
  /** Relative to the workspace, as is `exportPath`. */
  compositionPath: string;
  exportPath: string;
  snapshot: WorkspaceSnapshot;
}

/** What the tools that change a composition start from. */
export function resolveZeravuraruToolContext(question: WorkspaceQuestion): ZeravuraruToolContext {
  const episodeId = episodeOf(question);
  const snapshot = buildWorkspaceSnapshot({ ...question.project, ...question, episodeId });
  const { projectId, workspaceRoot, seriesRoot, scope } = snapshot;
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

function episodeOf({ project, episodeId }: WorkspaceQuestion): string | undefined {
  if (!isSeriesWorkspace(project)) return undefined;
  return episodeId ?? resolveRoutableEpisodeId(project);
}
