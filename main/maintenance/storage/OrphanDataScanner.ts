/*
 * Hands the search for rows of gone projects to a worker thread. `FreshScan` lets equal requests
 * share one run and repeats a scan that a clean-up has overtaken; no finished result is kept here.
 */
import type { OrphanDataStats } from '../../../bridge';
import { FreshScan } from './FreshScan';

/** Looks for rows of projects that are gone. */
export class OrphanDataScanner {
  private readonly fresh = new FreshScan<OrphanDataStats>({
    script: new URL('./orphanData.worker.ts', import.meta.url),
    texts: {
      failed: 'Orphan data scan failed',
      timedOut: 'Orphan data scan timed out',
      exited: 'Orphan data worker exited',
    },
  });

  scan(memoryDbPath: string, projectsDir: string): Promise<OrphanDataStats> {
    return this.fresh.run({ memoryDbPath, projectsDir });
  }

  clearCache(): void {
    this.fresh.storageChanged();
  }
}
