/*
 * Connects the memory channels to the code that answers them and chooses where each request runs.
 * Reads of the database mostly go to the reader thread, a statement typed by the user goes to a
 * process of its own, and deletions run here on the main process's client.
 * `registerMemoryHandlers` gives the reader clients the database path before it registers the
 * handlers that depend on them.
 */
import { existsSync } from 'node:fs';
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { fileSizeOrZero } from '../../platform/files';
import { chatSessionReadWorkerClient, withTheirPictures } from '../chat';
import { getProjectsDir } from '../folders';
import { memory, memoryDatabasePath, memoryDbClient } from '../memory';
import { answer, mainLanguage, registerIpcHandler } from '../requests';
import { getSettings, updateSettings } from '../settings';
import { memoryDbReadClient } from './inspector/MemoryDbReadClient';
import { listProjects, listThreads } from './inspector/projectThreads';
import type { MemoryReadOps } from './inspector/runMemoryDbRead';
import { runQuery } from './inspector/runQuery';
import { deleteSpans } from './inspector/spans/cleanupSpans';
import { readableProjectsDir } from './storage/readableProjectsDir';
import { registerStorageHandlers, type StorageServices } from './storage/registerStorageHandlers';

const channels = IPC_CHANNELS.memory;

/** What windows may see and clear away of all that the studio remembers. */
export function registerMemoryHandlers(services: StorageServices): void {
  memoryDbReadClient.configure(memoryDatabasePath);
  chatSessionReadWorkerClient.configure(memoryDatabasePath);
  registerThreadHandlers();
  registerDatabaseHandlers();
  registerSpanHandlers();
  registerStorageHandlers(services);
}

/** Hands the request on to the reader thread. */
function read<Op extends keyof MemoryReadOps>(op: Op) {
  // The op is fixed first and the arguments come later, so the result can be handed to `answer` as
  // a handler, or called at once with arguments that the main process adds.
  return async (args: MemoryReadOps[Op]['args']) => ipcOk(await memoryDbReadClient.run(op, args));
}

function registerThreadHandlers(): void {
  registerIpcHandler(
    channels.listProjectIds,
    answer('Failed to list project IDs', async () =>
      read('listProjectIds')({ projectsDir: await readableProjectsDir() }),
    ),
  );
  registerIpcHandler(
    channels.listProjects,
    answer('Failed to list projects', async () => ipcOk(await listProjects())),
  );
  registerIpcHandler(
    channels.listThreads,
    answer('Failed to list threads', async ({ projectId }) => ipcOk(await listThreads(projectId))),
  );
  registerIpcHandler(channels.listSessions, answer('Failed to list sessions', read('listSessions')));
  registerIpcHandler(
    channels.deleteThread,
    answer('Failed to delete thread', async ({ threadId }) => {
      // Goes through the memory store, whereas a chat session is deleted below with a statement on
      // its table. Neither handler touches the other's record.
      await memory.deleteThread(threadId);
      return ipcOk({ success: true as const });
    }),
  );
  registerIpcHandler(
    channels.deleteSession,
    answer('Failed to delete session', async ({ projectId, stageId }) => {
      const sql = 'DELETE FROM chat_sessions WHERE project_id = ? AND stage_id = ?';
      // The deletion is passed as a function, so that `withTheirPictures` can run it as a step of
      // its own work on the project.
      await withTheirPictures(memoryDbClient, projectId, () =>
        memoryDbClient.execute({ sql, args: [projectId, stageId] }),
      );
      return ipcOk({ success: true as const });
    }),
  );
  // These two show an empty list for a failure.
  registerIpcHandler(channels.listAllThreads, () =>
    read('listAllThreads')({ projectsDir: getProjectsDir() }).catch(() => ipcOk([])),
  );
  registerIpcHandler(channels.getMessages, (thread) => read('getMessages')(thread).catch(() => ipcOk([])));
}

function registerDatabaseHandlers(): void {
  registerIpcHandler(channels.getDbInfo, async () => {
    const path = memoryDatabasePath;
    // `exists` tells a missing file from an empty one, as the size alone can be 0 for both.
    return ipcOk({ path, sizeBytes: await fileSizeOrZero(path), exists: existsSync(path) });
  });
  registerIpcHandler(channels.getTableStats, answer('Failed to get table stats', read('getTableStats')));
  // The language is added here, because the reader writes a translated note into cells that it
  // cuts short.
  registerIpcHandler(
    channels.getTableRows,
    answer('Failed to fetch table rows', (table) =>
      read('getTableRows')({ ...table, language: mainLanguage() }),
    ),
  );
  // Only the statement is taken from the request; `runQuery` sets the database path, the time
  // limit and the language itself.
  registerIpcHandler(
    channels.executeQuery,
    answer('Query execution failed', async ({ sql }) => ipcOk(await runQuery(sql))),
  );
  registerIpcHandler(
    channels.getObservationalMemory,
    answer('Failed to get observational memory', read('getObservationalMemory')),
  );
}

/**
 * The figures and lists come from the reader thread. Its connection is read-only, so the deletion
 * uses `memoryDbClient` instead.
 */
function registerSpanHandlers(): void {
  registerIpcHandler(channels.getSpanStats, answer('Failed to get span stats', read('getSpanStats')));
  registerIpcHandler(channels.listSpans, answer('Failed to list spans', read('listSpans')));
  // The window sends no folder: the main process supplies the one in which topics are looked up
  // for projects that were not seen elsewhere.
  registerIpcHandler(
    channels.getSpanProjectBreakdown,
    answer('Failed to get span project breakdown', () =>
      read('getSpanProjectBreakdown')({ projectsDir: getProjectsDir() }),
    ),
  );
  // The request is passed on as it came. One without a mode still works, since the estimate treats
  // everything but `projectAll` as a number of days.
  registerIpcHandler(
    channels.estimateSpanCleanup,
    answer('Failed to estimate span cleanup', read('estimateSpanCleanup')),
  );
  // The next two fail as requests.
  registerIpcHandler(channels.deleteSpans, async (which) =>
    ipcOk({ deleted: await deleteSpans(memoryDbClient, which) }),
  );
  // A setting that was never stored counts as switched off.
  registerIpcHandler(channels.getObservabilityStatus, async () =>
    ipcOk({ enabled: (await getSettings()).observabilityEnabled === true }),
  );
  registerIpcHandler(
    channels.setObservabilityEnabled,
    answer('Failed to set observability', async ({ enabled }) => {
      // The change is made on the settings handed to the function, which keeps the other ones. Any
      // value but `true` is stored as `false`.
      await updateSettings((settings) => ({ ...settings, observabilityEnabled: enabled === true }));
      return ipcOk({ success: true as const, restartRequired: true as const });
    }),
  );
}
