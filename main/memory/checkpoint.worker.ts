import { workerData } from 'node:worker_threads';
import { freeSpace, giveBackSpace, openDatabase } from '../../platform/database';
import { answerRequests } from '../../platform/workers/answerRequests';

/** In bytes. */
const WORTH_GIVING_BACK = 10e6;

answerRequests(
  'Checkpoint failed',
  async () => {
    const database = openDatabase(workerData.memoryDbPath);
    try {
      database.execute('PRAGMA wal_checkpoint(PASSIVE)');
      // Talks that were taken back leave their room to nobody else. In the main process it would hold up the program.
      if (freeSpace(database) > WORTH_GIVING_BACK) await giveBackSpace(database);
    } finally {
      database.close();
    }
  },
  { oneByOne: true },
);
