import { runWorker } from './runWorker';
import type { WorkerJob } from './WorkerJob';

/** One piece of work at a time in a thread of its own. Who asks while it runs gets the same outcome. */
export class WorkerScan<StartData, Result> {
  private running: Promise<Result> | undefined;

  constructor(private readonly options: WorkerJob) {}

  run(startData: StartData): Promise<Result> {
    this.running ??= runWorker<Result>({ timeLimitMs: 120_000, ...this.options }, startData).finally(() => {
      this.running = undefined;
    });
    return this.running;
  }
}
