import type { AnswerOf } from '../../bridge';
import { episodeAtWork, isSeriesWorkspace } from '../../common/series';
import { removeLeftovers } from '../../platform/files';
import { translateMain } from '../requests';
import {
  assertCanonicalCompositionMigrated,
  CanonicalCompositionMigrationError,
  migratePlanArtifactsToSingleVersion,
  PlanArtifactSingleVersionMigrationError,
} from './migration';
import type { ProjectServices } from './ProjectServices';
import { getProjectDir } from './record/projectPaths';
import {
  assertProjectFolder,
  readNormalizedProject,
  withBumpedUpdatedAt,
  withProjectLock,
  writeProjectJson,
} from './record/projectRecord';
import { readProjectTypeAndAspectRatio, readStoredAspectRatio } from './visualSpec/visualSpecStore';
import { exportSync, fileWatcher } from './watching/watchers';

type OpenedProject = Extract<AnswerOf<'project:open'>, { success: true }>['data'];

/** Brings an old project up to date, follows its files on disk and gives its record. */
export async function openProject(
  projectId: string,
  { deleteRenderWorkDirs }: Pick<ProjectServices, 'deleteRenderWorkDirs'>,
): Promise<OpenedProject> {
  await assertProjectFolder(projectId);
  await readNormalizedProject(projectId);
  const warnings = [await migratePlans(projectId)];
  await readProjectTypeAndAspectRatio(projectId); // gives an older project its visual spec
  const project = await withProjectLock(projectId, async () => {
    const known = await readNormalizedProject(projectId);
    // Read under the lock, so that no older frame takes the place of one that was chosen meanwhile.
    const visualSpecAspectRatio = await readStoredAspectRatio(known);
    const opened = withBumpedUpdatedAt({ ...known, visualSpecAspectRatio });
    // What is there can be seen, taken out and deleted on a disk that is full or read-only, too.
    await writeProjectJson(opened).catch((error) => console.error('[Projects] opening not noted:', error));
    return opened;
  });

  const episodeId = episodeAtWork(project);
  warnings.push(await migrateComposition(projectId));
  if (episodeId) warnings.push(await migrateComposition(projectId, episodeId));
  if (isSeriesWorkspace(project) && !episodeId)
    throw new Error('episodeId is required for series workspace operations');

  // A series with all its episodes: the window goes from one to the next without opening the project again.
  const folder = getProjectDir(projectId);
  setImmediate(() => {
    fileWatcher.startWatching(projectId, folder);
    void removeLeftovers(folder);
  });
  await exportSync.start(projectId, folder, deleteRenderWorkDirs);

  const migrationWarning = warnings.filter((warning) => warning !== undefined).join('\n');
  return { ...project, ...(migrationWarning && { migrationWarning }) };
}

/** A damaged plan can be looked at and mended only in the open project. Agents ask for the migration themselves. */
async function migratePlans(projectId: string): Promise<string | undefined> {
  try {
    await migratePlanArtifactsToSingleVersion(projectId);
    return undefined;
  } catch (error) {
    if (!(error instanceof PlanArtifactSingleVersionMigrationError)) throw error;
    const text = error.needsRepair ? 'projects.canvasDamaged' : 'projects.notMigrated';
    return translateMain(text, { reason: error.message });
  }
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
