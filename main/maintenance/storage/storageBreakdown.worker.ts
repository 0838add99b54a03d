/*
 * Computes the storage breakdown in a thread of its own, from the paths given at its start, and
 * answers once.
 */
import { workerData } from 'node:worker_threads';
import { openDatabase } from '../../../platform/database';
import { answerOnce } from '../../../platform/workers/answerRequests';
import { computeStorageBreakdown } from '..';

// The connection closes with the thread.
void answerOnce('Storage breakdown worker failed', () => {
  const { appDir, memoryDbPath, projectsDir } = workerData;
  // Read-only, as measuring must not change the database.
  const database = openDatabase(memoryDbPath, { readonly: true });
  return computeStorageBreakdown(appDir, memoryDbPath, projectsDir, database);
});
