import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import { messageOf } from '../../../common/errors';
import { MEDIA_TASK_TYPES } from '../../../common/generation';
import { goesWith } from '../../../common/project';
import {
  type BackgroundTask,
  isDeleted,
  isMediaTaskType,
  isPollTimeoutError,
  isTaskOfNode,
  isTerminalStatus,
  type TaskStatus,
  type TaskType,
} from '../../../common/tasks';
import { isPassing } from '../../../platform/agents';
import { type Database, isDiskFull } from '../../../platform/database';
import { GatewayError, OrderUnanswered } from '../../remote';
import { explainFailure } from '../../requests';
import { externalTaskIdOf, followRemoteJob } from './followRemoteJob';
import { ServiceLocked } from './isLostAnswer';
import { isSameWish } from './isSameWish';
import { hasOrdered, OrderLimits, PATIENCE_MS } from './OrderLimits';
import { endOfFailure, findUnfetched, type PaidOrder, remembersPayment } from './PaidOrder';
import { QueueUpdates, type TaskQueueUpdate } from './QueueUpdates';
import { isRunTaskHandler, type TaskHandler, TaskRejected, type TaskRunContext } from './TaskHandler';
import { type TaskChanges, type TaskQueueFilter, TaskTable } from './TaskTable';

const MEDIA_SLOT_COUNT = 3;
/** A picture takes that long; it comes with the answer to its order. */
const LONGEST_WAIT_FOR_ORDERS_MS = 60_000;
const PAUSE_BEFORE_LATE_WRITES_MS = 5000;

/** The workflow step that waits for a task. */
type WaitingStep = Pick<BackgroundTask, 'workflowId' | 'runId' | 'stepId' | 'resumeLabel'>;

export interface EnqueueOptions extends WaitingStep {
  /** What an earlier task has of a paid order: the new one goes on from there. */
  paid?: PaidOrder;
  /** How the node was before its order, for `takeBack`. */
  nodeBefore?: NodeBefore;
  /** When the node was looked at: a job of it that has ended since then counts as under way. */
  lookedAt?: number;
}

interface NodeBefore {
  status?: unknown;
  errorMessage?: unknown;
}

/** The reason for which a task at work is aborted when its order is taken back. */
class OrderTakenBack extends Error {
  override readonly name = 'AbortError';
}

type TaskCompleteHook = (task: BackgroundTask) => Promise<void> | void;
type TaskQueuedHook = (task: BackgroundTask) => void;
type QueueOpenHook = () => void;

/**
 * Runs long jobs that outlive the program. A task is stored before anything runs; what was interrupted goes on at
 * the next start. Media tasks share three slots, every other type runs one task at a time, the oldest first.
 */
export class TaskQueueService {
  private table: TaskTable | undefined;
  private isDispatching = false;
  private destDir = '/tmp/tessaloom-tasks';
  private readonly handlers = new Map<TaskType, TaskHandler>();
  private readonly hooks = new Set<TaskCompleteHook>();
  private readonly queuedHooks = new Set<TaskQueuedHook>();
  private readonly openHooks = new Set<QueueOpenHook>();
  /** The ends that the hooks deal with, by task. */
  private readonly endsBeingTold = new Map<string, BackgroundTask>();
  private readonly tellings = new Map<Promise<void>, BackgroundTask>();
  private readonly updates = new QueueUpdates();
  /** The tasks that run now, by lane. */
  private readonly lanes = new Map<Lane, Map<string, AbortController>>();
  /** Why some of them can do nothing until somebody acts: they take no slot. */
  private readonly waiting = new Map<string, ServiceLocked>();
  private readonly lanesToFill = new Set<Lane>();
  private readonly limits = new OrderLimits((type) => this.fill(laneOf(type)));
  /** Orders on their way to remote services: the program ends after them. */
  private readonly orders = new Set<Promise<unknown>>();
  private lateWrites: NodeJS.Timeout | undefined;

  /**
   * Opens the queue and lets tasks run. Call it when every handler and completion hook is registered: an interrupted
   * task may start, and end, at once. The answer stops the queue; what runs then goes on at the next start.
   */
  async init(database: Database): Promise<() => Promise<void>> {
    const table = new TaskTable(database);
    table.requeueInterrupted();
    this.table = table;
    this.updates.changed();
    await this.admitOlderTasks();
    for (const task of table.endsToTell()) void this.runTaskCompleteHooks(task);
    for (const hook of this.openHooks) hook();
    this.isDispatching = true;
    for (const type of table.queuedTypes()) this.fill(laneOf(type));
    return () => this.stop();
  }

  /** A later handler of the same type takes the place of the earlier one. */
  registerHandler(handler: TaskHandler): void {
    this.handlers.set(handler.type, handler);
  }

  /**
   * How a task that has ended can be tried again: with what it has of a paid order, so that only the rest is done, or
   * from its start, unless its handler refuses that.
   */
  planRetry(task: BackgroundTask): { paid?: PaidOrder; refusal?: string } {
    const handler = this.handlers.get(task.type);
    const busy = handler?.refuseSecond?.(task.args);
    if (busy) return { refusal: busy };
    const paid = findUnfetched(task);
    if (paid) return { paid };
    const refusal = handler?.refuseRetry?.(task.args);
    return refusal ? { refusal } : {};
  }

  /** The folder for results of tasks that belong to no project. */
  setDestDir(folder: string): void {
    this.destDir = folder;
  }

  /**
   * Called at every end of a task that waited or ran here, after the hooks registered before: once, and again at
   * the next start when the program ended before all hooks were done. An end that was taken back by `resumePoll`
   * goes to no further hook.
   */
  registerTaskCompleteHook(hook: TaskCompleteHook): () => void {
    const own: TaskCompleteHook = (task) => hook(task);
    this.hooks.add(own);
    return () => void this.hooks.delete(own);
  }

  /** Called when a task begins to wait for its turn, for the first time or taken up again: before it can start. */
  registerTaskQueuedHook(hook: TaskQueuedHook): () => void {
    const own: TaskQueuedHook = (task) => hook(task);
    this.queuedHooks.add(own);
    return () => void this.queuedHooks.delete(own);
  }

  /** Called at `init`, before anything is sent: what must not go on by itself is taken back here, without waiting. */
  registerQueueOpenHook(hook: QueueOpenHook): () => void {
    const own: QueueOpenHook = () => hook();
    this.openHooks.add(own);
    return () => void this.openHooks.delete(own);
  }

  /** Told soon after every change; changes that follow each other closely are told together. */
  subscribe(listener: (update: TaskQueueUpdate) => void): () => void {
    return this.updates.subscribe(listener);
  }

  /** Resolves when the hooks have dealt with all that has ended for a project: what was made is in its node then. */
  async untilTold(projectId: string): Promise<void> {
    const tellings = [...this.tellings].filter(([, { args }]) => args.projectId === projectId);
    await Promise.all(tellings.map(([telling]) => telling));
  }

  /** The tasks that have ended, and whose nodes hear of it in a moment. */
  get tasksBeingTold(): BackgroundTask[] {
    return [...this.tellings.values()];
  }

  /** What subscribers are still to be told. */
  get untold(): TaskQueueUpdate {
    return this.updates.next;
  }

  /** Stores a task and answers its id; it starts as soon as its lane has room. */
  enqueue(
    type: TaskType,
    args: Record<string, unknown>,
    { paid, nodeBefore, lookedAt: _, ...step }: EnqueueOptions = {},
  ): string {
    if (!this.handlers.has(type)) throw new Error(`No handler registered for task type: ${type}`);
    const now = Date.now();
    const id = randomUUID();
    const task: BackgroundTask = {
      ...step,
      id,
      type,
      status: 'queued',
      args,
      result: (paid || nodeBefore) && { ...paid, ...(nodeBefore && { nodeBefore }) },
      createdAt: now,
      updatedAt: now,
    };
    this.openTable().insert(task);
    this.updates.changed(id);
    for (const hook of this.queuedHooks) hook(task);
    this.fill(laneOf(type));
    return id;
  }

  /** As `enqueue`; a task that cannot be stored fails the answer instead of the call. */
  async enqueueDurable(
    type: TaskType,
    args: Record<string, unknown>,
    options?: EnqueueOptions,
  ): Promise<string> {
    return this.enqueue(type, args, options);
  }

  /** Keeps work that was done elsewhere as a finished task. An earlier task of the same id is replaced. */
  recordCompletedTask(
    type: TaskType,
    args: Record<string, unknown>,
    result: Record<string, unknown>,
    id: string = randomUUID(),
  ): string {
    const now = Date.now();
    const task: BackgroundTask = {
      id,
      type,
      status: 'completed',
      args,
      result,
      progress: 100,
      createdAt: now,
      updatedAt: now,
    };
    this.openTable().insert(task);
    this.updates.changed(id);
    return id;
  }

  /** Whether a task that waited or ran was cancelled. Then it stays cancelled, whatever its work still brings. */
  async cancel(id: string): Promise<boolean> {
    // It may have said why it waits.
    const waiting = this.table?.end(id, { status: 'cancelled', error: undefined }, 'queued');
    // Whoever no longer waits for a locked service wants to order elsewhere, not to go on waiting. A key may be refused
    // by mistake, and there is no elsewhere: the same gateway would be paid twice.
    const lock = this.waiting.get(id);
    const givenUp = lock &&
      lock.code !== 'KeyRefused' && {
        result: { ...this.resultOf(id), order: undefined, orderedAt: undefined },
      };
    const cancelled =
      waiting ?? this.table?.end(id, { status: 'cancelled', error: 'Aborted', ...givenUp }, 'running');
    if (!cancelled) return false;
    this.updates.changed(id);
    // One that waits to be resumed may still be dealt with by the hooks of its first end.
    const running = waiting ? undefined : this.lanes.get(laneOf(cancelled.type))?.get(id);
    if (running) running.abort(abortError());
    else await this.runTaskCompleteHooks(cancelled);
    return true;
  }

  /**
   * Undoes the order of a task that has not gone out to its service yet, as if it had never been placed: the hooks find
   * `takenBack` in its result, with what was known of the node. Answers false for one that may be paid for.
   */
  async takeBack(id: string): Promise<boolean> {
    const task = this.getTaskById(id);
    const { order, orderedAt, externalTaskId, answers } = (task?.result ?? {}) as PaidOrder;
    if (!task || order || orderedAt || externalTaskId || answers) return false;
    const end: TaskChanges = { status: 'cancelled', result: takenBack(task) };
    const ended = this.table?.end(id, end, task.status === 'running' ? 'running' : 'queued');
    if (!ended) return false;
    // Gone before anybody hears of it, or the task list would show a failure.
    this.remove(id);
    const running = this.lanes.get(laneOf(task.type))?.get(id);
    if (running) running.abort(new OrderTakenBack());
    else await this.runTaskCompleteHooks(ended);
    return true;
  }

  /**
   * Cancels all that waits or runs for a project, or for episodes, that have gone: it would pay and render for nobody. A
   * later episode may have the name of one of them, and nodes of the same names: what is kept of the old tasks says
   * nothing about those.
   */
  async endProject(projectId: string, episodeIds?: readonly string[]): Promise<void> {
    const gone = this.getQueue({ projectId }).filter(({ args }) => goesWith({ projectId, episodeIds }, args));
    for (const task of gone) {
      if (isDeleted(task)) this.remove(task.id);
      else if (episodeIds) this.leaveNode(task);
    }
    await Promise.all(
      gone.filter(({ status }) => !isTerminalStatus(status)).map(({ id }) => this.cancel(id)),
    );
  }

  /** From now on the task is none of its node's. What it still brings lies among the assets. */
  leaveNode({ id, updatedAt, args: { nodeId, targetFileName: _, ...args } }: BackgroundTask): void {
    // How long it took is counted until then.
    if (nodeId) this.updateTask(id, { args, updatedAt });
  }

  /**
   * Deletes a task that has ended. One that tells what must not be paid for again stays stored, for whoever orders next;
   * see `isDeleted`.
   */
  deleteTask(id: string): boolean {
    const task = this.getTaskById(id);
    if (!task || !isTerminalStatus(task.status)) return false;
    const orders = this.listOrdersLike(task);
    const shown = orders.filter((order) => order.id !== id && !isDeleted(order));
    for (const order of orders) {
      if (shown.includes(order)) continue;
      // The last one counts: without it an earlier one would, which knows less.
      const isNeeded = order === orders.at(-1) && [...shown, order].some(remembersPayment);
      if (!isNeeded) this.remove(order.id);
      else if (order.id === id) {
        // It ended when it did, not now.
        const { result, updatedAt } = order;
        this.updateTask(id, { result: { ...result, isDeleted: true }, updatedAt });
      }
    }
    return true;
  }

  private remove(id: string): boolean {
    const deleted = this.table?.deleteEnded(id) ?? false;
    if (deleted) this.updates.changed(id);
    return deleted;
  }

  /** Goes on waiting for a remote job that was given up for time. */
  resumePoll(id: string): { success: true } | { success: false; error: string } {
    const refuse = (error: string) => ({ success: false as const, error });
    const task = this.getTaskById(id);
    if (!task) return refuse('Task not found');
    if (task.status !== 'failed') return refuse('Task is not in failed state');
    if (!isPollTimeoutError(task.error)) return refuse('Task did not time out');
    if (!externalTaskIdOf(task)) return refuse('No external task ID to resume');
    const handler = this.handlers.get(task.type);
    if (!handler || isRunTaskHandler(handler)) return refuse('Task type does not support poll resume');
    this.updateTask(id, { status: 'queued', error: undefined, progress: 50 });
    this.endsBeingTold.delete(id);
    for (const hook of this.queuedHooks) hook(task);
    this.fill(laneOf(task.type));
    return { success: true };
  }

  /** Oldest first. */
  getQueue(filter?: TaskQueueFilter): BackgroundTask[] {
    return this.table?.list(filter) ?? [];
  }

  /** False before `init` and once the program is ending: then the queue tells of no task, whatever is stored. */
  get isOpen(): boolean {
    return this.table !== undefined;
  }

  /** How many tasks wait or run. */
  countUnfinished(): number {
    return this.table?.countUnfinished() ?? 0;
  }

  /** Lets all order again that a service has refused for now: it may be another one since. */
  endRests(): void {
    this.limits.forget();
  }

  /** For a paid order: quitting waits for its answer. A task's own goes through `order`. */
  letFinish<Result>(order: Promise<Result>): Promise<Result> {
    this.orders.add(order);
    return order.finally(() => this.orders.delete(order));
  }

  /** How many paid orders are on their way. */
  countOrders(): number {
    return this.orders.size;
  }

  getTaskById(id: string): BackgroundTask | undefined {
    return this.table?.get(id);
  }

  /** Lays the changes over a task; undefined when it is gone, or has another status than the expected one. */
  updateTask(id: string, changes: TaskChanges, expected?: TaskStatus): BackgroundTask | undefined {
    const changed = this.table?.change(id, changes, expected);
    if (changed) this.updates.changed(id);
    return changed;
  }

  private async stop(): Promise<void> {
    this.isDispatching = false;
    // An order whose answer nobody hears is placed, and paid, again at the next start.
    if (this.orders.size > 0) {
      const patience = sleep(LONGEST_WAIT_FOR_ORDERS_MS, undefined, { ref: false });
      await Promise.race([Promise.allSettled(this.orders), patience]);
    }
    this.table?.writeLate();
    clearTimeout(this.lateWrites);
    this.table = undefined;
    this.limits.forget();
    this.updates.stop();
    for (const lane of this.lanes.values()) {
      for (const task of lane.values()) task.abort(new Error('The program is ending'));
    }
  }

  private openTable(): TaskTable {
    if (!this.table) throw new Error('The task queue is not open');
    return this.table;
  }

  private async admitOlderTasks(): Promise<void> {
    for (const task of this.getQueue({ status: 'queued' })) {
      const handler = this.handlers.get(task.type);
      if (!handler?.admitAfterRestart) continue;
      try {
        const args = await handler.admitAfterRestart(task.args);
        this.updateTask(task.id, { args }, 'queued');
      } catch (error) {
        const code = error instanceof TaskRejected ? error.code : 'rejected_after_restart';
        const reason = messageOf(error);
        const result = { error: reason, code };
        this.updateTask(task.id, { status: 'failed', error: reason, result }, 'queued');
      }
    }
  }

  /** Starts the oldest waiting tasks of a lane, as many as it has room for, once the caller is done. */
  private fill(lane: Lane): void {
    if (!this.isDispatching || this.lanesToFill.has(lane)) return;
    this.lanesToFill.add(lane);
    setImmediate(() => {
      this.lanesToFill.delete(lane);
      try {
        this.startTasks(lane);
      } catch (error) {
        console.error('[task-queue] dispatch failed:', error);
        // Else they would wait until another task begins or ends.
        if (isDiskFull(error)) setTimeout(() => this.fill(lane), PAUSE_BEFORE_LATE_WRITES_MS).unref();
      }
    });
  }

  private startTasks(lane: Lane): void {
    const running = this.lanes.get(lane) ?? new Map<string, AbortController>();
    this.lanes.set(lane, running);
    const atWork = () => [...running.keys()].filter((id) => !this.waiting.has(id)).length;
    while (this.isDispatching && atWork() < slotsOf(lane)) {
      const task = this.table?.claimNext(typesOf(lane), this.limits.resting);
      if (!task) return;
      this.limits.taskStarts(task);
      const controller = new AbortController();
      running.set(task.id, controller);
      this.updates.changed(task.id);
      this.runTask(task, controller.signal)
        // The row still says "running", so the next start of the program takes the task up again.
        .catch((error) =>
          console.error(`[task-queue] The end of task ${task.id} could not be stored:`, error),
        )
        .finally(() => {
          // A resumed task may run again while the hooks still deal with its first end.
          if (running.get(task.id) === controller) {
            running.delete(task.id);
            this.waiting.delete(task.id);
          }
          this.limits.taskEnds(task);
          this.fill(lane);
        });
    }
  }

  private async runTask(task: BackgroundTask, signal: AbortSignal): Promise<void> {
    const { table } = this;
    const end = await this.work(task, signal).then(
      ({ result, paths }): TaskChanges => ({
        status: 'completed',
        progress: 100,
        result: { ...result, paths },
      }),
      (error): TaskChanges => {
        if (signal.aborted || error?.name === 'AbortError') return { status: 'cancelled', error: 'Aborted' };
        if (this.mayOrderLater(task, error)) {
          return {
            status: 'queued',
            error: explainFailure(new ServiceLocked(messageOf(error), 'NO_MORE_ORDERS')),
          };
        }
        console.error(`[task-queue] Task ${task.id} (type=${task.type}) failed:`, error);
        return { status: 'failed', ...endOfFailure(error, this.resultOf(task.id)) };
      },
    );
    // The program is ending: the task goes on at the next start, and nobody may take it for gone.
    if (!table || this.table !== table) return;
    // Only a task that still runs: a cancel that was answered holds.
    if (end.status === 'queued') table.change(task.id, end, 'running');
    else table.end(task.id, end, 'running');
    if (end.status === 'completed') this.limits.orderIsTaken(task);
    this.writeLateWhenThereIsRoom();
    this.updates.changed(task.id);
    // Gone when it was cancelled and deleted while it still worked: what it leaves behind needs its hooks all the same.
    const result = signal.reason instanceof OrderTakenBack ? takenBack(task) : task.result;
    const ended = table.get(task.id) ?? { ...task, status: 'cancelled', error: 'Aborted', result };
    if (isTerminalStatus(ended.status)) await this.runTaskCompleteHooks(ended);
  }

  /**
   * Whether a refused task goes back into the queue: the service takes no more orders just now, and nothing is paid. When
   * it has taken none for long, all tasks of the kind that wait for it end with this one.
   */
  private mayOrderLater(task: BackgroundTask, error: unknown): boolean {
    if (!(error instanceof GatewayError) || error.status !== 429) return false;
    const { code = '', retryAfterMs = 0 } = error.named;
    if (hasOrdered({ result: this.resultOf(task.id) }) || !isPassing(429, `${error.message} ${code}`))
      return false;
    if (retryAfterMs > PATIENCE_MS) return false;
    if (this.limits.taskIsRefused(task, retryAfterMs)) return true;
    for (const waiting of this.getQueue({ type: task.type, status: 'queued' })) {
      if (hasOrdered(waiting)) continue;
      const ended = this.table?.end(waiting.id, { status: 'failed', error: explainFailure(error) }, 'queued');
      this.updates.changed(waiting.id);
      if (ended) void this.runTaskCompleteHooks(ended);
    }
    return false;
  }

  private async work(
    task: BackgroundTask,
    signal: AbortSignal,
  ): Promise<{ result: Record<string, unknown>; paths: string[] }> {
    const handler = this.handlers.get(task.type);
    if (!handler) throw new Error(`No handler registered for task type: ${task.type}`);
    const store = (changes: TaskChanges) => void this.updateTask(task.id, changes, 'running');
    const remember = (facts: Record<string, unknown>) =>
      store({ result: { ...this.resultOf(task.id), ...facts } });
    const orderOf = () => (this.resultOf(task.id) as PaidOrder).order;
    const context: TaskRunContext = {
      taskId: task.id,
      signal,
      updateProgress: (progress) => store({ progress }),
      get ordered() {
        return orderOf();
      },
      wait: (reason) => {
        if (reason) this.waiting.set(task.id, reason);
        else this.waiting.delete(task.id);
        const error = reason && explainFailure(reason);
        if (error !== this.getTaskById(task.id)?.error) store({ error });
        this.fill(laneOf(task.type));
      },
      remembered: task.result ?? {},
      remember,
      order: async (send, isGood = () => true) => {
        const { order, orderedAt } = this.resultOf(task.id) as PaidOrder;
        if (order && isGood(order)) return order;
        // The program died before the answer came, or with all that it held of it.
        if (orderedAt) {
          remember({ order: undefined });
          throw new OrderUnanswered('The program ended before the answer was kept');
        }
        // The task was cancelled while it made ready.
        signal.throwIfAborted();
        // What is ordered while the program ends would be paid for, and its answer lost.
        if (!this.isDispatching) await endOf(signal);
        remember({ orderedAt: Date.now(), order: undefined });
        try {
          // After a loss of the program nothing else would say that it was paid for.
          this.table?.requireWritten(task.id);
        } catch (error) {
          remember({ orderedAt: undefined });
          throw error;
        }
        const place = async () => {
          try {
            const answer = await send();
            remember({ order: answer });
            this.limits.orderIsTaken(task);
            return answer;
          } catch (error) {
            if (!(error instanceof OrderUnanswered)) remember({ orderedAt: undefined });
            throw error;
          }
        };
        return this.letFinish(place());
      },
    };
    if (isRunTaskHandler(handler)) return handler.run(task.args, this.destDir, context);
    return followRemoteJob(handler, task, this.destDir, context, async () => {
      const args = (await handler.prepare?.(task.args, context)) ?? task.args;
      const order = await context.order(() => handler.submit(args, context));
      const externalTaskId = String(order.externalTaskId);
      remember({ externalTaskId });
      return externalTaskId;
    });
  }

  /** The orders for the node of a task, else those of the same wish: itself among them, the oldest first. */
  private listOrdersLike({ type, args }: BackgroundTask): BackgroundTask[] {
    type Name = 'projectId' | 'episodeId' | 'nodeId' | 'batchId';
    const { projectId, episodeId, nodeId, batchId } = args as Record<Name, string>;
    const orders = this.getQueue({ type, projectId, nodeId });
    // The pieces of one long film share a node.
    const isForNode = nodeId && !batchId;
    return orders.filter((order) =>
      isForNode ? isTaskOfNode(order, { projectId, episodeId, nodeId }) : isSameWish(order.args, args),
    );
  }

  /** What is stored of a task's work so far. */
  private resultOf(id: string): Record<string, unknown> {
    return this.getTaskById(id)?.result ?? {};
  }

  private writeLateWhenThereIsRoom(): void {
    const { table } = this;
    if (!table || table.writeLate()) return;
    clearTimeout(this.lateWrites);
    this.lateWrites = setTimeout(() => this.writeLateWhenThereIsRoom(), PAUSE_BEFORE_LATE_WRITES_MS);
    this.lateWrites.unref();
  }

  private runTaskCompleteHooks(task: BackgroundTask, hooks?: TaskCompleteHook[]): Promise<void> {
    const telling = this.tell(task, hooks).finally(() => this.tellings.delete(telling));
    this.tellings.set(telling, task);
    return telling;
  }

  private async tell(task: BackgroundTask, hooks = [...this.hooks]): Promise<void> {
    this.endsBeingTold.set(task.id, task);
    const isTakenBack = () => this.endsBeingTold.get(task.id) !== task;
    const late: TaskCompleteHook[] = [];
    for (const hook of hooks) {
      try {
        await hook(task);
      } catch (error) {
        console.error('[task-queue] taskCompleteHook failed:', error);
        if (isDiskFull(error)) late.push(hook);
      }
      if (isTakenBack()) return;
    }
    if (late.length > 0) {
      // Else a node would wait for ever for what has ended. The next task need not wait for the disk.
      const tellAgain = () => {
        if (this.table && !isTakenBack()) void this.runTaskCompleteHooks(task, late);
      };
      setTimeout(tellAgain, PAUSE_BEFORE_LATE_WRITES_MS).unref();
      return;
    }
    this.endsBeingTold.delete(task.id);
    this.table?.endWasTold(task.id);
  }
}

/** The tasks of one lane share its slots: "media", or a type of its own. */
type Lane = 'media' | TaskType;

const laneOf = (type: TaskType): Lane => (isMediaTaskType(type) ? 'media' : type);
const slotsOf = (lane: Lane): number => (lane === 'media' ? MEDIA_SLOT_COUNT : 1);
const typesOf = (lane: Lane): readonly TaskType[] => (lane === 'media' ? MEDIA_TASK_TYPES : [lane]);

/** Resolves never: rejects once the signal is raised. */
function endOf(signal: AbortSignal): Promise<never> {
  return new Promise((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
    if (signal.aborted) reject(signal.reason);
  });
}

function takenBack({ result }: BackgroundTask): Record<string, unknown> {
  return { takenBack: result?.nodeBefore ?? {} };
}

function abortError(): Error {
  return new DOMException('Aborted', 'AbortError');
}

export const taskQueueService = new TaskQueueService();
