import { type WorkerJob, WorkerScan } from '../../../platform/workers';

/** Looks through the storage in a thread. Who asks while it does gets the same result. */
export class FreshScan<Result extends { scannedAt: string }> {
  private readonly worker: WorkerScan<Record<string, string>, Result>;
  private changedAt = '';

  constructor(job: WorkerJob) {
    this.worker = new WorkerScan(job);
  }

  async run(startData: Record<string, string>): Promise<Result> {
    const result = await this.worker.run(startData);
    // One that began before a clean-up had ended may show what is gone.
    return result.scannedAt <= this.changedAt ? this.run(startData) : result;
  }

  /** To be called after a clean-up. */
  storageChanged(): void {
    this.changedAt = new Date().toISOString();
  }
}
