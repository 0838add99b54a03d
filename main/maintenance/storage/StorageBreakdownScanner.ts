import type { StorageBreakdown } from '../../../bridge';
import { FreshScan } from './FreshScan';

/** Measures the storage, and remembers the last result until a clean-up makes it wrong. */
export class StorageBreakdownScanner {
  private readonly fresh = new FreshScan<StorageBreakdown>({
    script: new URL('./storageBreakdown.worker.ts', import.meta.url),
    texts: {
      failed: 'Storage breakdown failed',
      timedOut: 'Storage scan timed out',
      exited: 'Storage worker exited',
    },
  });
  private last: { projectsDir: string; result: StorageBreakdown } | undefined;

  async scan(appDir: string, memoryDbPath: string, projectsDir: string): Promise<StorageBreakdown> {
    const result = await this.fresh.run({ appDir, memoryDbPath, projectsDir });
    this.last = { projectsDir, result };
    return result;
  }

  /** Nothing when it was of another projects folder. */
  getLastResult(projectsDir: string): StorageBreakdown | undefined {
    return this.last?.projectsDir === projectsDir ? this.last.result : undefined;
  }

  clearCache(): void {
    this.last = undefined;
    this.fresh.storageChanged();
  }
}
