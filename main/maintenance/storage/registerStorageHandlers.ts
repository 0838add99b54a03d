/*
 * Registers the handlers that measure the studio's storage and clear parts of it. Measuring goes
 * through two scanners that are shared by the handlers and can hold their last result; deletions
 * in the database go to the clean-up client. The deletions run inside `thenForget`, which drops
 * what both scanners hold, so that the next question is measured anew. A result still held also
 * supplies the figures from before a clean-up.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { IPC_CHANNELS, ipcOk } from '../../../bridge';
import { isDiskFull } from '../../../platform/database';
import { fileSizeOrZero, sumOf } from '../../../platform/files';
import { cleanupZeravurarusCache, scanZeravurarusCache } from '../../compositions';
import { getAppDir, getProjectsDir } from '../../folders';
import { memoryDatabasePath } from '../../memory';
import { deleteAllTalkPictures } from '../../projects';
import { answer, registerIpcHandler, translateMain } from '../../requests';
import { normalizeSpanCleanupRequest } from '../inspector/spans/cleanupSpans';
import { memoryCleanupClient } from './memoryCleanupClient';
import { OrphanDataScanner } from './OrphanDataScanner';
import { readableProjectsDir } from './readableProjectsDir';
import { StorageBreakdownScanner } from './StorageBreakdownScanner';

const storageBreakdownScanner = new StorageBreakdownScanner();
const orphanDataScanner = new OrphanDataScanner();

export interface StorageServices {
  /** Ends the runs that have a stored state and still need it: nobody can answer them without it. */
  giveUpStoredRuns(): Promise<void>;
}

/** What the memory database and the folders of the studio take, and ways to clear it away. */
export function registerStorageHandlers({ giveUpStoredRuns }: StorageServices): void {
  // Set before the first handler is registered, so no clean-up can be asked for without a path.
  memoryCleanupClient.configure(memoryDatabasePath);
  const channels = IPC_CHANNELS.memory;
  registerIpcHandler(
    channels.getDiskUsage,
    answer('Failed to get disk usage', async () => {
      const memoryDbBytes = await fileSizeOrZero(memoryDatabasePath);
      // Counts only files directly in the folder, whereas the breakdown also counts nested ones,
      // so the two figures can differ.
      const chatsDirBytes = await sumTopLevelFileSizes(join(getAppDir(), 'chats'));
      return ipcOk({ totalBytes: memoryDbBytes + chatsDirBytes, memoryDbBytes, chatsDirBytes });
    }),
  );
  registerIpcHandler(
    channels.getStorageBreakdown,
    answer('Failed to get storage breakdown', async () => ipcOk(await scanStorage())),
  );
  registerIpcHandler(
    channels.getOrphanDataStats,
    answer('Failed to scan orphan data', async () => ipcOk(await scanOrphans())),
  );
  registerIpcHandler(
    channels.cleanupOrphanData,
    answer('Failed to cleanup orphan data', async () => {
      // Comes before the deletion: with an unreadable folder, projects that merely lie out of
      // reach could pass for orphans.
      const projectsDir = await readableProjectsDir();
      return ipcOk(await thenForget(memoryCleanupClient.run('purgeOrphans', { projectsDir })));
    }),
  );
  registerIpcHandler(
    channels.getZeravurarusCacheStats,
    answer('Failed to scan ZeravUrarus cache', async () => {
      // The held result is asked for by projects folder, so figures of a folder used earlier are
      // not shown after a move.
      const { zeravurarusCache } =
        storageBreakdownScanner.getLastResult(getProjectsDir()) ?? (await scanStorage());
      return ipcOk(zeravurarusCache);
    }),
  );
  registerIpcHandler(
    channels.cleanupZeravurarusCache,
    answer('Failed to cleanup ZeravUrarus cache', async (request) => {
      const projectsDir = getProjectsDir();
      const last = storageBreakdownScanner.getLastResult(projectsDir);
      // With no result held, only the cache is scanned, not the whole storage.
      const before = last?.zeravurarusCache ?? (await scanZeravurarusCache(projectsDir));
      return ipcOk(await thenForget(cleanupZeravurarusCache(projectsDir, request, before)));
    }),
  );
  registerIpcHandler(
    channels.cleanupWorkflowSnapshots,
    answer('Failed to cleanup workflow snapshots', async (request) => {
      // Taken before any run is given up. A run that begins to wait during that step has a later
      // `updatedAt` and so keeps its state, even with scope "all".
      const askedAt = new Date().toISOString();
      // Wrapped in one promise so that a failure while giving up runs also makes the scanners
      // forget.
      const cleanUp = async () => {
        // Must come first, because "all" also deletes the states of runs that work or wait.
        if (request.scope === 'all') await giveUpStoredRuns();
        const before = storageBreakdownScanner.getLastResult(getProjectsDir())?.workflowSnapshots;
        return memoryCleanupClient.run('deleteSnapshots', { request, before, askedAt });
      };
      return ipcOk(await thenForget(cleanUp()));
    }),
  );
  registerIpcHandler(
    channels.cleanupSpans,
    answer('Failed to cleanup spans', async (request) => {
      const cleanup = memoryCleanupClient.run('deleteSpans', normalizeSpanCleanupRequest(request));
      return ipcOk(await thenForget(cleanup));
    }),
  );
  registerIpcHandler(
    channels.deleteProject,
    answer('Failed to delete project memory', async ({ projectId }) => {
      const projectsDir = await readableProjectsDir();
      const deleted = await thenForget(memoryCleanupClient.run('clearProject', { projectsDir, projectId }));
      // An empty result becomes an error for the user; the held figures are already forgotten by
      // then.
      if (!deleted) throw new Error(translateMain('settings.memory.session.projectLives'));
      return ipcOk({ success: true, ...deleted });
    }),
  );
  registerIpcHandler(
    channels.clearAll,
    answer('Failed to clear all memory', async ({ confirmToken }) => {
      if (confirmToken !== 'CLEAR') throw new Error('Invalid confirmation token');
      await thenForget(memoryCleanupClient.run('clearAll', undefined));
      // Reached only when the database was cleared; if that fails, the pictures stay.
      await deleteAllTalkPictures();
      return ipcOk({ success: true });
    }),
  );
}

/**
 * The folders are looked up at each call, so a changed projects folder counts from the next scan.
 */
const scanStorage = () => storageBreakdownScanner.scan(getAppDir(), memoryDatabasePath, getProjectsDir());

const scanOrphans = async () => orphanDataScanner.scan(memoryDatabasePath, await readableProjectsDir());

/** A clean-up that failed half-way has changed the storage too. */
const thenForget = <Result>(cleanup: Promise<Result>) =>
  cleanup
    .catch((error) => {
      // To delete rows takes some room; files go without.
      if (!isDiskFull(error)) throw error;
      throw new Error(translateMain('settings.memory.storage.noRoomToClean'));
    })
    .finally(() => {
      // Runs after success and failure alike and leaves the result or error as it is.
      storageBreakdownScanner.clearCache();
      orphanDataScanner.clearCache();
    });

async function sumTopLevelFileSizes(folder: string): Promise<number> {
  // A folder that is missing or unreadable gives no names and thus a sum of 0.
  const names = await readdir(folder).catch(() => []);
  return sumOf(await Promise.all(names.map((name) => fileSizeOrZero(join(folder, name)))));
}
