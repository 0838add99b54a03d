/*
 * Computes the storage breakdown in a worker thread, from the paths in its workerData and a
 * read-only connection to the memory database.
 */
import { workerData } from 'node:worker_threads';
import { openDatabase } from '../../platform/database';
import { computeStorageBreakdown } from '../maintenance';
import { answerOnce } from './answerRequests';

// The connection closes with the thread.
void answerOnce('Storage breakdown worker failed', () => {
  const { appDir, memoryDbPath, projectsDir } = workerData;
  const database = openDatabase(memoryDbPath, { readonly: true });
  return computeStorageBreakdown(appDir, memoryDbPath, projectsDir, database);
});
