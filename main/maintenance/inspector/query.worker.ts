import { Worker } from 'node:worker_threads';
import { openDatabase } from '../../../platform/database';
import { answerProcess } from '../../../platform/workers/answerRequests';
import { runMemoryDbRead } from '..';
import type { Query } from './runQuery';

answerProcess('Query execution failed', ({ memoryDbPath, timeLimitMs, ...query }: Query) => {
  // When the program was killed nobody ends this process, and inside a query it does not hear of it.
  const end = `setTimeout(() => process.kill(process.pid, 'SIGKILL'), ${Number(timeLimitMs)})`;
  new Worker(end, { eval: true }).unref();
  // The connection is what keeps the user's statement from changing anything. It ends with the process.
  return runMemoryDbRead(openDatabase(memoryDbPath, { readonly: true }), 'executeQuery', query);
});
