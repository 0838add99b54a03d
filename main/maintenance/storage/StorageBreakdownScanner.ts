import type { StorageBreakdown } from '../../../bridge';
import { WorkerScan } from '../../../platform/workers';

/** Measures the storage in a thread, and remembers the last result until a clean-up makes it wrong. */
export class StorageBreakdownScanner {
  private readonly worker = new WorkerScan<Record<string, string>, StorageBreakdown>({
    script: new URL('./storageBreakdown.worker.ts', import.meta.url),
    texts: {
      failed: 'Storage breakdown failed',
      timedOut: 'Storage scan timed out',
      exited: 'Storage worker exited',
    },
  });
  private lastResult: StorageBreakdown | undefined;
  private clearedAt = '';

  /** Who asks while a scan runs gets its result, unless a clean-up has changed things meanwhile. */
  async scan(appDir: string, memoryDbPath: string, projectsDir: string): Promise<StorageBreakdown> {
    const result = await this.worker.run({ appDir, memoryDbPath, projectsDir });
    // One that began before a clean-up had ended may show what is gone.
    if (result.scannedAt <= this.clearedAt) return this.scan(appDir, memoryDbPath, projectsDir);
    this.lastResult = result;
    return result;
  }

  getLastResult(): StorageBreakdown | undefined {
    return this.lastResult;
  }

  clearCache(): void {
    this.lastResult = undefined;
    this.clearedAt = new Date().toISOString();
  }
}
