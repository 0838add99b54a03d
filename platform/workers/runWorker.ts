/*
 * Starts a fresh thread for a job and turns the first thing heard from it, be it answer, error or
 * exit, into one promise; whatever comes later finds that promise settled.
 */
import { findWorkerScript } from './findWorkerScript';
import { errorOf, type WorkerOutcome } from './messages';
import { startThread } from './threads';
import type { WorkerJob } from './WorkerJob';
import { withinLimits } from './withinLimits';

/** One piece of work in a thread of its own, which ends with it, or with the signal. */
export async function runWorker<Result>(
  job: WorkerJob,
  startData: unknown,
  signal?: AbortSignal,
): Promise<Result> {
  const url = await findWorkerScript(job.script);
  // The signal may have fired while the script was looked up, and `withinLimits` hears only an
  // abort that comes after it has begun listening.
  signal?.throwIfAborted();
  const worker = startThread(url, startData);
  try {
    return await withinLimits<Result>(job, signal, (resolve, reject) => {
      worker.on('message', (outcome: WorkerOutcome) => {
        if (!outcome.success) reject(errorOf(outcome, job.texts.failed));
        else if (outcome.data === undefined) reject(new Error(job.texts.failed));
        else resolve(outcome.data as Result);
      });
      worker.on('error', reject);
      worker.on('exit', (code) => reject(new Error(`${job.texts.exited} with code ${code}`)));
    });
  } finally {
    worker.terminate().catch(() => undefined);
  }
}
