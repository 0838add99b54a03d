import { type WorkerJob, WorkerScan } from '../../../platform/workers';

/** Looks through the storage in a thread. Who asks for the same while it does gets the same result. */
export class FreshScan<Result> {
  private readonly worker: WorkerScan<Record<string, string>, Result>;
  private changes = 0;
  private running: { of: string; changes: number; result: Promise<Result> } | undefined;

  constructor(job: WorkerJob) {
    this.worker = new WorkerScan(job);
  }

  async run(startData: Record<string, string>): Promise<Result> {
    const of = JSON.stringify(startData);
    this.running ??= {
      of,
      changes: this.changes,
      result: this.worker.run(startData).finally(() => {
        this.running = undefined;
      }),
    };
    const scan = this.running;
    const isOther = scan.of !== of;
    // That of another folder may fail without a word to whoever waits only for its end.
    const result = await (isOther ? scan.result.catch(() => undefined) : scan.result);
    // One that began before a clean-up had ended may show what is gone.
    return isOther || scan.changes < this.changes ? this.run(startData) : result!;
  }

  /** To be called after a clean-up. */
  storageChanged(): void {
    this.changes++;
  }
}
