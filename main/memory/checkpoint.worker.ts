import { workerData } from 'node:worker_threads';
import { openDatabase } from '../../platform/database';
import { answerRequests } from '../../platform/workers/answerRequests';

answerRequests(
  'Checkpoint failed',
  () => {
    const database = openDatabase(workerData.memoryDbPath);
    try {
      database.execute('PRAGMA wal_checkpoint(PASSIVE)');
    } finally {
      database.close();
    }
  },
  { oneByOne: true },
);
