import { existsSync } from 'node:fs';
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { fileSizeOrZero } from '../../platform/files';
import { agentMemory, memoryDatabase, memoryDatabasePath } from '../memory';
import { getProjectsDir } from '../projects';
import { getSettings, updateSettings } from '../settings';
import { answer, registerIpcHandler } from '../shell';
import { memoryDbReadClient } from './inspector/memoryDbReadClient';
import { listProjectIds, listProjects, listThreads } from './inspector/projectThreads';
import type { MemoryReadOps } from './inspector/runMemoryDbRead';
import {
  deleteSpans,
  deleteSpansForCleanup,
  normalizeSpanCleanupRequest,
} from './inspector/spans/cleanupSpans';
import { registerStorageHandlers } from './storage/registerStorageHandlers';

const { memory } = IPC_CHANNELS;

/** What windows may see and clear away of all that the studio remembers. */
export function registerMemoryHandlers(): void {
  memoryDbReadClient.configure(memoryDatabasePath());
  registerThreadHandlers();
  registerDatabaseHandlers();
  registerSpanHandlers();
  registerStorageHandlers();
}

/** Hands the request on to the reader thread. */
function read<Op extends keyof MemoryReadOps>(op: Op) {
  return async (args: MemoryReadOps[Op]['args']) => ipcOk(await memoryDbReadClient.run(op, args));
}

function registerThreadHandlers(): void {
  registerIpcHandler(
    memory.listProjectIds,
    answer('Failed to list project IDs', async () => ipcOk(await listProjectIds())),
  );
  registerIpcHandler(
    memory.listProjects,
    answer('Failed to list projects', async () => ipcOk(await listProjects())),
  );
  registerIpcHandler(
    memory.listThreads,
    answer('Failed to list threads', async ({ projectId }) => ipcOk(await listThreads(projectId))),
  );
  registerIpcHandler(memory.listSessions, answer('Failed to list sessions', read('listSessions')));
  registerIpcHandler(
    memory.deleteThread,
    answer('Failed to delete thread', async ({ threadId }) => {
      await agentMemory().deleteThread(threadId);
      return ipcOk({ success: true as const });
    }),
  );
  registerIpcHandler(
    memory.deleteSession,
    answer('Failed to delete session', ({ projectId, stageId }) => {
      const sql = 'DELETE FROM chat_sessions WHERE project_id = ? AND stage_id = ?';
      memoryDatabase().execute({ sql, args: [projectId, stageId] });
      return ipcOk({ success: true as const });
    }),
  );
  // These two show an empty list for a failure.
  registerIpcHandler(memory.listAllThreads, (all) => read('listAllThreads')(all).catch(() => ipcOk([])));
  registerIpcHandler(memory.getMessages, (thread) => read('getMessages')(thread).catch(() => ipcOk([])));
}

function registerDatabaseHandlers(): void {
  registerIpcHandler(memory.getDbInfo, async () => {
    const path = memoryDatabasePath();
    return ipcOk({ path, sizeBytes: await fileSizeOrZero(path), exists: existsSync(path) });
  });
  registerIpcHandler(memory.getTableStats, answer('Failed to get table stats', read('getTableStats')));
  registerIpcHandler(memory.getTableRows, answer('Failed to fetch table rows', read('getTableRows')));
  registerIpcHandler(memory.executeQuery, answer('Query execution failed', read('executeQuery')));
  registerIpcHandler(
    memory.getObservationalMemory,
    answer('Failed to get observational memory', read('getObservationalMemory')),
  );
}

function registerSpanHandlers(): void {
  registerIpcHandler(memory.getSpanStats, answer('Failed to get span stats', read('getSpanStats')));
  registerIpcHandler(memory.listSpans, answer('Failed to list spans', read('listSpans')));
  registerIpcHandler(
    memory.getSpanProjectBreakdown,
    answer('Failed to get span project breakdown', () =>
      read('getSpanProjectBreakdown')({ projectsDir: getProjectsDir() }),
    ),
  );
  registerIpcHandler(
    memory.estimateSpanCleanup,
    answer('Failed to estimate span cleanup', read('estimateSpanCleanup')),
  );
  registerIpcHandler(
    memory.cleanupSpans,
    answer('Failed to cleanup spans', async (request) => {
      const which = normalizeSpanCleanupRequest(request);
      return ipcOk(await deleteSpansForCleanup(memoryDatabase(), memoryDatabasePath(), which));
    }),
  );
  // The next two fail as requests.
  registerIpcHandler(memory.deleteSpans, async (which) =>
    ipcOk({ deleted: deleteSpans(memoryDatabase(), which) }),
  );
  registerIpcHandler(memory.getObservabilityStatus, async () =>
    ipcOk({ enabled: (await getSettings()).observabilityEnabled === true }),
  );
  registerIpcHandler(
    memory.setObservabilityEnabled,
    answer('Failed to set observability', async ({ enabled }) => {
      await updateSettings((settings) => ({ ...settings, observabilityEnabled: enabled === true }));
      return ipcOk({ success: true as const, restartRequired: true as const });
    }),
  );
}
