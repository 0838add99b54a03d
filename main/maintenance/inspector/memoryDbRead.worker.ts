import { workerData } from 'node:worker_threads';
import { type Database, openDatabase } from '../../../platform/database';
import { answerRequests } from '../../../platform/workers/answerRequests';
import { runMemoryDbRead } from '..';

let database: Database | undefined;

const read = (op: string, args: unknown) => {
  // The user types statements of his own here: the connection is what keeps them from changing anything.
  database ??= openDatabase(workerData.memoryDbPath, { readonly: true });
  return runMemoryDbRead(database, op, args);
};
answerRequests('Memory DB read failed', read, { oneByOne: true });
