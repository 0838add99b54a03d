import type { BackgroundTask, TaskType } from '../../../common/tasks';
import type { PaidOrder } from './PaidOrder';

const FIRST_REST_MS = 10_000;
const LONGEST_REST_MS = 60_000;
/** For so long a kind of task waits for a service that takes none of its orders. */
export const PATIENCE_MS = 3_600_000;

interface Limit {
  /** Runs while nothing of the kind is ordered. */
  rest?: NodeJS.Timeout;
  nextRestMs: number;
  /** How long the kind has rested since an order was taken. */
  restedMs: number;
  /** After a rest one task tries alone. */
  trial?: string;
}

type Task = Pick<BackgroundTask, 'id' | 'type' | 'result'>;

/** Whether a task only has to fetch what it has ordered, or to say that this is lost: no limit holds it up. */
export function hasOrdered({ result }: Pick<BackgroundTask, 'result'>): boolean {
  const { order, orderedAt, externalTaskId } = (result ?? {}) as PaidOrder;
  return !!(order || orderedAt || externalTaskId);
}

/**
 * Kinds of tasks whose service takes no more orders just now. Each rests for a while; then one task tries, and the others
 * follow once its order is taken.
 */
export class OrderLimits {
  private readonly limits = new Map<TaskType, Limit>();

  /** `onRested` hears of each kind that may order again. */
  constructor(private readonly onRested: (type: TaskType) => void) {}

  /** The kinds of which no other task may order now. */
  get resting(): TaskType[] {
    return [...this.limits].flatMap(([type, { rest, trial }]) => (rest || trial ? type : []));
  }

  taskStarts(task: Task): void {
    const limit = this.limits.get(task.type);
    if (limit && !limit.rest && !limit.trial && !hasOrdered(task)) limit.trial = task.id;
  }

  /** Has the kind of a refused task rest. Answers false when that has lasted long enough: then its tasks are given up. */
  taskIsRefused({ id, type }: Task, retryAfterMs?: number): boolean {
    const limit: Limit = this.limits.get(type) ?? { nextRestMs: FIRST_REST_MS, restedMs: 0 };
    // It was on its way when another one was refused: no further try.
    if (limit.rest || (limit.trial && limit.trial !== id)) return true;
    const restMs = retryAfterMs || limit.nextRestMs;
    limit.restedMs += restMs;
    if (limit.restedMs > PATIENCE_MS) {
      this.limits.delete(type);
      return false;
    }
    limit.trial = undefined;
    limit.nextRestMs = Math.min(limit.nextRestMs * 2, LONGEST_REST_MS);
    limit.rest = setTimeout(() => {
      limit.rest = undefined;
      this.onRested(type);
    }, restMs).unref();
    this.limits.set(type, limit);
    return true;
  }

  orderIsTaken({ id, type }: Task): void {
    const limit = this.limits.get(type);
    if (!limit) return;
    // One that was sent before the limit was met says nothing about the next.
    limit.restedMs = 0;
    if (limit.trial !== id) return;
    this.limits.delete(type);
    this.onRested(type);
  }

  /** Whatever became of a trial, the next one may try. */
  taskEnds({ id, type }: Task): void {
    const limit = this.limits.get(type);
    if (limit?.trial === id) limit.trial = undefined;
  }

  /** All may order again, for instance elsewhere. */
  forget(): void {
    const types = [...this.limits.keys()];
    for (const { rest } of this.limits.values()) clearTimeout(rest);
    this.limits.clear();
    for (const type of types) this.onRested(type);
  }
}
