import { WorkerClient } from '../../../platform/workers';
import type { MemoryReadOps } from './runMemoryDbRead';

/** The thread that looks into the database one question at a time, so that none of them holds up the main process. */
export class MemoryDbReadClient extends WorkerClient<MemoryReadOps> {
  constructor() {
    super({
      script: new URL('./memoryDbRead.worker.ts', import.meta.url),
      name: 'Memory DB read',
      restartsAfterTimeout: true,
    });
  }
}

export const memoryDbReadClient = new MemoryDbReadClient();
