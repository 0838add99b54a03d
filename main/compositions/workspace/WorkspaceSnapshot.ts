import { join } from 'node:path';
import { DEFAULT_EXPORT_PATH } from '../../../common/compositions';
import { messageOf } from '../../../common/errors';
import { isPlainObject } from '../../../common/json';
import { toSlashes } from '../../../common/paths';
import { episodeOf, type Place, wholeSeries } from '../../../common/project';
import { folderOf } from '../../projects';
import { assertInsideWorkspace, isAbsoluteWorkspacePath } from './workspacePaths';

/**
 * Where a film is made, settled once when the work is ordered: a later change of the active episode does not move
 * work that waits. Stored with the task.
 */
export interface WorkspaceSnapshot {
  schemaVersion: 1;
  projectId: string;
  episodeId?: string;
  workspaceRoot: string;
  /** The project's own folder. */
  seriesRoot: string;
  scope: 'single' | 'episode';
  canvasPath: string;
  compositionPath: string;
  assetsDir: string;
  exportsDir: string;
  exportPath: string;
}

export interface WorkspaceSnapshotIssue {
  field: string;
  message: string;
}

export const COMPOSITION_FILE = 'index.html';

/** Throws for a series as a whole: only its episodes have a film. */
export function buildWorkspaceSnapshot(place: Place, projectsDir?: string): WorkspaceSnapshot {
  const { scope, projectId } = place;
  if (scope === 'series') throw new Error('episodeId is required for series workspace operations');
  const episodeId = episodeOf(place);
  const root = folderOf(place, projectsDir);
  return {
    schemaVersion: 1,
    projectId,
    ...(episodeId && { episodeId }),
    workspaceRoot: root,
    seriesRoot: folderOf(wholeSeries(projectId), projectsDir),
    scope,
    canvasPath: join(root, 'canvas.json'),
    compositionPath: join(root, COMPOSITION_FILE),
    assetsDir: join(root, 'assets'),
    exportsDir: join(root, 'exports'),
    exportPath: join(root, DEFAULT_EXPORT_PATH),
  };
}

const PATHS = [
  'workspaceRoot',
  'seriesRoot',
  'canvasPath',
  'compositionPath',
  'assetsDir',
  'exportsDir',
  'exportPath',
] as const;

export function isWorkspaceSnapshot(value: unknown): value is WorkspaceSnapshot {
  return (
    isPlainObject(value) &&
    value.schemaVersion === 1 &&
    typeof value.projectId === 'string' &&
    (value.scope === 'single' || value.scope === 'episode') &&
    PATHS.every((field) => typeof value[field] === 'string')
  );
}

/** What is wrong with a stored snapshot. Only its text is checked: nothing is looked up on disk. */
export function validateWorkspaceSnapshot(snapshot: WorkspaceSnapshot): WorkspaceSnapshotIssue[] {
  const issues: WorkspaceSnapshotIssue[] = [];
  const add = (field: string, message: string) => issues.push({ field, message });
  // Stored by any version of the program.
  const { schemaVersion, scope }: { schemaVersion: number; scope: string } = snapshot;
  if (schemaVersion !== 1) add('schemaVersion', `Unsupported schema version: ${schemaVersion}`);
  for (const field of ['projectId', 'workspaceRoot'] as const) {
    if (!snapshot[field].trim()) add(field, `${field} is required`);
  }
  for (const field of PATHS) {
    if (!isAbsoluteWorkspacePath(snapshot[field])) add(field, `${field} must be an absolute path`);
  }
  for (const [field, end] of [
    ['compositionPath', COMPOSITION_FILE],
    ['exportPath', DEFAULT_EXPORT_PATH],
  ] as const) {
    const path = toSlashes(snapshot[field]);
    if (path !== end && !path.endsWith(`/${end}`)) add(field, `${field} must resolve to ${end}`);
  }
  if (scope === 'series') add('scope', 'series scope is not allowed in frozen snapshot');
  if (scope === 'single' && snapshot.episodeId) {
    add('episodeId', 'single scope cannot include episodeId');
  }
  if (scope === 'episode' && !snapshot.episodeId) {
    add('episodeId', 'episode scope requires episodeId');
  }
  try {
    const { seriesRoot, workspaceRoot, canvasPath, compositionPath, assetsDir, exportsDir, exportPath } =
      snapshot;
    assertInsideWorkspace(seriesRoot, workspaceRoot);
    for (const path of [canvasPath, compositionPath, assetsDir, exportsDir, exportPath]) {
      assertInsideWorkspace(workspaceRoot, path);
    }
  } catch (error) {
    add('workspaceRoot', messageOf(error));
  }
  return issues;
}

/** All issues in one line, as people read them in a failed task. */
export function describeIssues(issues: WorkspaceSnapshotIssue[]): string {
  return issues.map(({ field, message }) => `${field}: ${message}`).join('; ');
}
