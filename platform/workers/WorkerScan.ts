import { findWorkerScript } from './findWorkerScript';
import type { WorkerOutcome } from './messages';
import { startThread } from './threads';

export interface WorkerScanOptions {
  /** The address of the worker's entry file, or of a script that runs as it is. */
  script: URL;
  timeLimitMs?: number;
  texts: { failed: string; timedOut: string; exited: string };
}

/** One piece of work at a time in a thread of its own. Who asks while it runs gets the same outcome. */
export class WorkerScan<StartData, Result> {
  private running: Promise<Result> | undefined;

  constructor(private readonly options: WorkerScanOptions) {}

  run(startData: StartData): Promise<Result> {
    this.running ??= this.start(startData).finally(() => {
      this.running = undefined;
    });
    return this.running;
  }

  private async start(startData: StartData): Promise<Result> {
    const { texts, timeLimitMs = 120_000 } = this.options;
    const worker = startThread(await findWorkerScript(this.options.script), startData);
    let timer: NodeJS.Timeout | undefined;
    try {
      return await new Promise<Result>((resolve, reject) => {
        timer = setTimeout(() => reject(new Error(texts.timedOut)), timeLimitMs);
        worker.on('message', (outcome: WorkerOutcome) => {
          if (outcome.success && outcome.data !== undefined) resolve(outcome.data as Result);
          else reject(new Error((!outcome.success && outcome.error) || texts.failed));
        });
        worker.on('error', reject);
        worker.on('exit', (code) => reject(new Error(`${texts.exited} with code ${code}`)));
      });
    } finally {
      clearTimeout(timer);
      worker.terminate().catch(() => undefined);
    }
  }
}
