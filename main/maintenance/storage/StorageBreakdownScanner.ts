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
  private lastResult: StorageBreakdown | undefined;

  async scan(appDir: string, memoryDbPath: string, projectsDir: string): Promise<StorageBreakdown> {
    this.lastResult = await this.fresh.run({ appDir, memoryDbPath, projectsDir });
    return this.lastResult;
  }

  getLastResult(): StorageBreakdown | undefined {
    return this.lastResult;
  }

  clearCache(): void {
    this.lastResult = undefined;
    this.fresh.storageChanged();
  }
}
