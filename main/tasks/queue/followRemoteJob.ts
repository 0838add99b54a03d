import { setTimeout as sleep } from 'node:timers/promises';
import { messageOf } from '../../../common/errors';
import type { BackgroundTask } from '../../../common/tasks';
import { isLostAnswer, ServiceLocked } from './isLostAnswer';
import { isTooEarly, JobFailed, type PaidOrder } from './PaidOrder';
import type { RemoteTaskHandler, TaskPollResult, TaskRunContext } from './TaskHandler';

const DEFAULT_MAX_POLL_MS = 3_600_000;
const DEFAULT_POLL_INTERVAL_MS = 15_000;
const LONGEST_ROUND_MS = 60_000;

/**
 * Orders the job unless it was ordered before, and asks for it until it is done. Lost answers change nothing:
 * the job was paid for, so only its own answer or the deadline ends the waiting. The time in which it cannot be asked for
 * does not count.
 */
export async function followRemoteJob(
  handler: RemoteTaskHandler,
  task: BackgroundTask,
  destDir: string,
  context: TaskRunContext,
  order: () => Promise<string>,
): Promise<{ result: Record<string, unknown>; paths: string[] }> {
  const known = externalTaskIdOf(task);
  const jobId = known || (await order());
  const orderedAt = known ? (task.result as PaidOrder).orderedAt : Date.now();
  const { maxPollMs = DEFAULT_MAX_POLL_MS, pollIntervalMs = DEFAULT_POLL_INTERVAL_MS } = (task.args
    .pollConfig ?? {}) as { maxPollMs?: number; pollIntervalMs?: number };
  let locked: ServiceLocked | undefined;
  const unlessLost = async <Answer>(ask: () => Promise<Answer>): Promise<Answer | undefined> => {
    locked = undefined;
    try {
      return await ask();
    } catch (error) {
      if (!isLostAnswer(error) && !isTooEarly(error, orderedAt)) throw error;
      console.warn('[task-queue] No usable answer, asking again later:', messageOf(error));
      if (error instanceof ServiceLocked) locked = error;
      return undefined;
    } finally {
      context.wait(locked);
    }
  };
  let left = maxPollMs;
  while (left > 0) {
    const start = performance.now();
    context.signal.throwIfAborted();
    const answer = await unlessLost(() => handler.poll(jobId, context));
    if (answer?.status === 'failed') throw new JobFailed(answer.error || 'Task failed');
    if (answer) context.updateProgress(answer.progress ?? 50);
    if (answer?.status === 'completed') {
      const paths = await unlessLost(() => download(handler, answer, task, destDir, context));
      if (paths) return { result: answer.result ?? {}, paths };
    }
    await sleep(pollIntervalMs, undefined, { signal: context.signal });
    // A round that took much longer was a computer asleep: the job does not lose that time.
    if (!locked) left -= Math.min(performance.now() - start, pollIntervalMs + LONGEST_ROUND_MS);
  }
  throw new Error('Task timed out');
}

/** The job at the remote service, when the task has one. */
export function externalTaskIdOf({ result }: BackgroundTask): string {
  const order = result?.order as { externalTaskId?: unknown } | undefined;
  const id = result?.externalTaskId ?? order?.externalTaskId;
  return typeof id === 'string' ? id.trim() : '';
}

async function download(
  handler: RemoteTaskHandler,
  { result }: TaskPollResult,
  { args }: BackgroundTask,
  destDir: string,
  context: TaskRunContext,
): Promise<string[]> {
  if (!result || !handler.download) return [];
  return handler.download(result, destDir, args, context);
}
