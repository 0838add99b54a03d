import type { OrphanDataStats } from '../../../bridge';
import { WorkerScan } from '../../../platform/workers';

/** Looks in a thread for rows of projects that are gone. Who asks while it runs gets the same outcome. */
export class OrphanDataScanner {
  private readonly worker = new WorkerScan<Record<string, string>, OrphanDataStats>({
    script: new URL('./orphanData.worker.ts', import.meta.url),
    texts: {
      failed: 'Orphan data scan failed',
      timedOut: 'Orphan data scan timed out',
      exited: 'Orphan data worker exited',
    },
  });

  scan(memoryDbPath: string, projectsDir: string): Promise<OrphanDataStats> {
    return this.worker.run({ memoryDbPath, projectsDir });
  }
}
