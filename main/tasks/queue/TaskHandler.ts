import type { TaskType } from '../../../common/tasks';
import type { ServiceLocked } from './isLostAnswer';

type TaskArgs = Record<string, unknown>;

export interface TaskRunContext {
  taskId: string;
  /** Raised when the task is cancelled, and when the program ends. */
  signal: AbortSignal;
  /** Percent. Does nothing once the task has ended. */
  updateProgress(percent: number): void;
  /** What `remember` stored before the program ended in the middle of this task. */
  remembered: Record<string, unknown>;
  /**
   * Places the paid order of the task: once, whatever becomes of the program. The answer is remembered before anything
   * else happens, and asking again, also after a restart or in a retry, gives it from there. Quitting waits for it.
   * `isGood` may find that a remembered answer is worth nothing any more; then only a retry by the user orders anew.
   */
  order<Answer extends Record<string, unknown>>(
    send: () => Promise<Answer>,
    isGood?: (answer: Record<string, unknown>) => boolean,
  ): Promise<Record<string, unknown>>;
  /** What `order` has answered, also before a restart and to the task that this one retries. */
  readonly ordered: Record<string, unknown> | undefined;
  /**
   * Says why the task can do nothing until somebody acts; without a reason it goes on. Meanwhile the user reads the
   * reason, and other tasks have the slot.
   */
  wait(reason?: ServiceLocked): void;
  /** Adds to what is stored of how far the task has come, so that a restart need not begin (and pay) anew. */
  remember(facts: Record<string, unknown>): void;
}

interface AnyTaskHandler {
  type: TaskType;
  /**
   * Looks at a task that waited or ran when the program ended. Answers the arguments to go on with; a
   * `TaskRejected` ends the task instead.
   */
  admitAfterRestart?(args: TaskArgs): Promise<TaskArgs> | TaskArgs;
  /** Why a retry must wait, in the user's language: what it would make is being made by another task. */
  refuseSecond?(args: TaskArgs): string | undefined;
  /** Why a task with these arguments cannot be ordered once more, in the user's language; nothing when it can. */
  refuseRetry?(args: TaskArgs): string | undefined;
}

/** Does the whole job itself, and pays through `context.order`. After a restart it is called again. */
export interface RunTaskHandler extends AnyTaskHandler {
  run(
    args: TaskArgs,
    destDir: string,
    context: TaskRunContext,
  ): Promise<{ result: Record<string, unknown>; paths: string[] }>;
}

/** The service's id of a job, and what else is needed to ask for it. */
export interface RemoteJob extends Record<string, unknown> {
  externalTaskId: string;
}

/** Orders the job at a remote service once, then asks for it until it is done, over restarts too. */
export interface RemoteTaskHandler extends AnyTaskHandler {
  /** Readies what the order needs, such as uploads; answers the arguments to order with. Free, so it may be repeated. */
  prepare?(args: TaskArgs, context: TaskRunContext): Promise<TaskArgs>;
  /** The paid order: called once. Its answer is `context.ordered` from then on. */
  submit(args: TaskArgs, context: TaskRunContext): Promise<RemoteJob>;
  /**
   * May fail with what `isLostAnswer` accepts: then the job counts as still running. Every other failure
   * ends the task.
   */
  poll(externalTaskId: string, context: TaskRunContext): Promise<TaskPollResult>;
  /** Fetches the finished work; answers the files or asset addresses. A lost answer is asked for again. */
  download?(
    result: Record<string, unknown>,
    destDir: string,
    args: TaskArgs,
    context: TaskRunContext,
  ): Promise<string[]>;
}

export type TaskHandler = RunTaskHandler | RemoteTaskHandler;

export interface TaskPollResult {
  /** Anything but "completed" and "failed" means that the job is under way. */
  status: string;
  progress?: number;
  result?: Record<string, unknown>;
  error?: string;
}

/** A task from before a restart that cannot go on. */
export class TaskRejected extends Error {
  override readonly name = 'TaskRejected';
  constructor(
    message: string,
    readonly code: string,
  ) {
    super(message);
  }
}

export function isRunTaskHandler(handler: TaskHandler): handler is RunTaskHandler {
  return 'run' in handler;
}
