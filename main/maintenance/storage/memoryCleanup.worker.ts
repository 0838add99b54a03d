/*
 * Does the clean-ups of the memory database in a thread: a request brings the name of an operation
 * and its arguments, and gets back what the matching storage function answers. A connection is
 * opened for each request and closed at its end, also after a failure.
 */
import { workerData } from 'node:worker_threads';
import { openDatabase } from '../../../platform/database';
import { answerRequests } from '../../../platform/workers/answerRequests';
import {
  clearGoneProject,
  clearWholeMemory,
  deleteSpansForCleanup,
  deleteWorkflowSnapshots,
  purgeOrphanData,
} from '..';
import type { MemoryCleanups } from './memoryCleanupClient';

const { memoryDbPath } = workerData;

async function cleanUp(op: string, args: unknown) {
  const database = openDatabase(memoryDbPath);
  try {
    // The `await` in these returns matters: without it, `finally` would close the database while
    // rows are still being deleted.
    if (op === 'clearAll') return await clearWholeMemory(database);
    if (op === 'clearProject') {
      const { projectsDir, projectId } = args as MemoryCleanups['clearProject']['args'];
      return await clearGoneProject(database, projectsDir, projectId);
    }
    if (op === 'purgeOrphans') {
      const { projectsDir } = args as MemoryCleanups['purgeOrphans']['args'];
      return await purgeOrphanData(database, projectsDir);
    }
    if (op === 'deleteSpans') {
      const request = args as MemoryCleanups['deleteSpans']['args'];
      return await deleteSpansForCleanup(database, request, { memoryDbPath });
    }
    // Any name not matched above ends up here, so a new operation needs its own branch before this
    // line.
    const { request, before, askedAt } = args as MemoryCleanups['deleteSnapshots']['args'];
    return await deleteWorkflowSnapshots(database, memoryDbPath, request, before, true, askedAt);
  } finally {
    database.close();
  }
}
answerRequests('Memory clean-up failed', cleanUp, { oneByOne: true });
