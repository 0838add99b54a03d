import type { AnswerOf } from '../../bridge';
import { isSeriesWorkspace, resolveRoutableEpisodeId } from '../../common/series';
import {
  assertCanonicalCompositionMigrated,
  CanonicalCompositionMigrationError,
  migratePlanArtifactsToSingleVersion,
} from './migration';
import type { ProjectServices } from './ProjectServices';
import { getProjectsDir } from './record/folders';
import {
  readNormalizedProject,
  withBumpedUpdatedAt,
  withProjectLock,
  writeProjectJson,
} from './record/projectRecord';
import { resolveWorkspaceScope } from './record/workspaceScope';
import { readProjectTypeAndAspectRatio } from './visualSpec/visualSpecStore';
import { exportSync, fileWatcher } from './watching/watchers';

type OpenedProject = Extract<AnswerOf<'project:open'>, { success: true }>['data'];

/** Brings an old project up to date, follows its workspace on disk and gives its record. */
export async function openProject(
  projectId: string,
  { deleteRenderWorkDirs }: Pick<ProjectServices, 'deleteRenderWorkDirs'>,
): Promise<OpenedProject> {
  await readNormalizedProject(projectId);
  await migratePlanArtifactsToSingleVersion(projectId);
  const { aspectRatio } = await readProjectTypeAndAspectRatio(projectId);
  const project = await withProjectLock(projectId, async () => {
    const known = await readNormalizedProject(projectId);
    const opened = withBumpedUpdatedAt({ ...known, visualSpecAspectRatio: aspectRatio });
    await writeProjectJson(opened);
    return opened;
  });

  const isSeries = isSeriesWorkspace(project);
  const episodeId = isSeries ? resolveRoutableEpisodeId(project) : undefined;
  const warnings = [await migrateComposition(projectId)];
  if (episodeId) warnings.push(await migrateComposition(projectId, episodeId));
  if (isSeries && !episodeId) throw new Error('episodeId is required for series workspace operations');

  const { root } = resolveWorkspaceScope({ ...project, projectsDir: getProjectsDir(), projectId, episodeId });
  setImmediate(() => fileWatcher.startWatching(projectId, root));
  await exportSync.start(projectId, root, deleteRenderWorkDirs);

  const migrationWarning = warnings.find((warning) => warning !== undefined);
  return { ...project, ...(migrationWarning && { migrationWarning }) };
}

/** On a machine that cannot check compositions the project opens as it is; the answer says why it is unchanged. */
async function migrateComposition(projectId: string, episodeId?: string): Promise<string | undefined> {
  try {
    await assertCanonicalCompositionMigrated(projectId, episodeId);
    return undefined;
  } catch (error) {
    if (error instanceof CanonicalCompositionMigrationError && error.isUnchecked) return error.message;
    throw error;
  }
}
