import { workerData } from 'node:worker_threads';
import { openDatabase } from '../../platform/database';
import { runMemoryDbRead } from '../maintenance';
import { answerRequests } from './answerRequests';

// The user types statements of his own here: the connection is what keeps them from changing anything.
const database = openDatabase(workerData.memoryDbPath, { readonly: true });

answerRequests('Memory DB read failed', (op, args) => runMemoryDbRead(database, op, args), {
  oneByOne: true,
});
