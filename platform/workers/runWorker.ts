import { findWorkerScript } from './findWorkerScript';
import type { WorkerOutcome } from './messages';
import { startThread } from './threads';

export interface WorkerJob {
  /** The address of the worker's entry file, or of a script that runs as it is. */
  script: URL;
  /** No limit when absent. */
  timeLimitMs?: number;
  texts: { failed: string; timedOut?: string; exited: string };
}

/** One piece of work in a thread of its own, which ends with it, or with the signal. */
export async function runWorker<Result>(
  { script, timeLimitMs, texts }: WorkerJob,
  startData: unknown,
  signal?: AbortSignal,
): Promise<Result> {
  const url = await findWorkerScript(script);
  signal?.throwIfAborted();
  const worker = startThread(url, startData);
  let timer: NodeJS.Timeout | undefined;
  let abort: () => void = () => undefined;
  try {
    return await new Promise<Result>((resolve, reject) => {
      abort = () => reject(signal!.reason);
      signal?.addEventListener('abort', abort);
      if (timeLimitMs !== undefined) {
        timer = setTimeout(() => reject(new Error(texts.timedOut ?? texts.failed)), timeLimitMs);
      }
      worker.on('message', (outcome: WorkerOutcome) => {
        if (outcome.success && outcome.data !== undefined) resolve(outcome.data as Result);
        else reject(new Error((!outcome.success && outcome.error) || texts.failed));
      });
      worker.on('error', reject);
      worker.on('exit', (code) => reject(new Error(`${texts.exited} with code ${code}`)));
    });
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', abort);
    worker.terminate().catch(() => undefined);
  }
}
