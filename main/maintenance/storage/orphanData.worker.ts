/*
 * Does one orphan scan in its thread, with the paths from `workerData` and a connection that
 * cannot write, and answers its statistics.
 */
import { workerData } from 'node:worker_threads';
import { openDatabase } from '../../../platform/database';
import { answerOnce } from '../../../platform/workers/answerRequests';
import { scanOrphanData } from '..';

// The connection closes with the thread.
void answerOnce('Orphan data scan worker failed', () => {
  const { memoryDbPath, projectsDir } = workerData;
  return scanOrphanData(openDatabase(memoryDbPath, { readonly: true }), projectsDir);
});
