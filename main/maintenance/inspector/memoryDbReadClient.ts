import { WorkerClient } from '../../workers';
import type { MemoryReadOps } from './runMemoryDbRead';

/** The thread that looks into the database one question at a time, so that none of them holds up the main process. */
export const memoryDbReadClient = new WorkerClient<MemoryReadOps>({
  script: 'memoryDbReadWorker',
  name: 'Memory DB read',
  restartsAfterTimeout: true,
});
