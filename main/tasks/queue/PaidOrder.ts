import { messageOf } from '../../../common/errors';
import { type BackgroundTask, mayBePaid } from '../../../common/tasks';
import { NotAMedium } from '../../media';
import { explainFailure } from '../../requests';
import type { TaskChanges } from './TaskTable';

/** What is stored of a paid order: its answer, or only when it went out. */
export interface PaidOrder {
  order?: Record<string, unknown>;
  orderedAt?: number;
  externalTaskId?: string;
  /** Its file was looked for in vain. */
  isMissed?: boolean;
  /** What services have answered to a task of many questions, by its steps. */
  answers?: Record<string, string>;
}

/** The service has given the job up: there is nothing to fetch any more. */
export class JobFailed extends Error {}

/** What was paid for is gone for good. */
class OrderLost extends Error {
  override readonly name = 'OrderLost';
}

/** Some gateways know a job, and have its file, only a while after they have taken the order. */
const TIME_TO_APPEAR_MS = 5 * 60_000;

/** Whether a service may only not know yet what was ordered then. */
export function isTooEarly(error: unknown, orderedAt = 0): boolean {
  const { status } = (error ?? {}) as { status?: unknown };
  return status === 404 && Date.now() - orderedAt < TIME_TO_APPEAR_MS;
}

/** What an ended task has paid for and not brought home. */
export function findUnfetched({ status, result }: BackgroundTask): PaidOrder | undefined {
  if (status === 'completed') return undefined;
  const { order, orderedAt, externalTaskId, isMissed, answers } = (result ?? {}) as PaidOrder;
  if (order) return { order, orderedAt, externalTaskId, isMissed };
  return answers && { answers };
}

/** Whether a task is needed to know what must not be paid for again. */
export function remembersPayment(task: BackgroundTask): boolean {
  return findUnfetched(task) !== undefined || mayBePaid(task);
}

/** How a failure is told, and what it leaves of the paid order: a retry goes on from there. */
export function endOfFailure(error: unknown, result: PaidOrder): TaskChanges {
  // The service has made nothing.
  if (error instanceof JobFailed) {
    return { error: explainFailure(error), result: { ...result, order: undefined, orderedAt: undefined } };
  }
  if (!result.order || !isGone(error) || isTooEarly(error, result.orderedAt)) {
    return { error: explainFailure(error) };
  }
  // One miss may be passing. After the second the user may order anew, and must know what that means.
  if (!result.isMissed) return { error: explainFailure(error), result: { ...result, isMissed: true } };
  const lost = new OrderLost(messageOf(error));
  return { error: explainFailure(lost), result: { ...result, order: undefined, orderedAt: Date.now() } };
}

/** Whether a service no longer has what was asked for, or gives something else in its place. */
function isGone(error: unknown): boolean {
  const { status = 0 } = (error ?? {}) as { status?: number };
  return error instanceof NotAMedium || [401, 403, 404, 410].includes(status);
}
