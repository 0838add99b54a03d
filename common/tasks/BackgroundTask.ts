import { generationKindOf, type MediaTaskType } from '../generation/kinds';
import { belongsTo, type PlaceFields } from '../project';

export type TaskType = MediaTaskType | 'zeravuraru-render' | 'run-scheduled-task';

export type TaskStatus = 'queued' | 'running' | 'completed' | 'failed' | 'cancelled';

export const UNFINISHED: readonly TaskStatus[] = ['queued', 'running'];

/** A long job of the main process, as the queue keeps it. */
export interface BackgroundTask {
  id: string;
  type: TaskType;
  status: TaskStatus;
  args: Record<string, unknown>;
  /** `paths` lists the files or asset addresses written, `externalTaskId` the job at a remote service. */
  result?: Record<string, unknown>;
  /** Percent. */
  progress?: number;
  error?: string;
  /** With these four the workflow step that waits for the task is resumed at its end. */
  workflowId?: string;
  runId?: string;
  stepId?: string;
  resumeLabel?: string;
  /** Milliseconds since the epoch. */
  createdAt: number;
  updatedAt: number;
}

/** Whether a task works for a node. Episodes copied from one another share node ids. */
export function isTaskOfNode(
  { args }: Pick<BackgroundTask, 'args'>,
  { nodeId, ...place }: PlaceFields & { nodeId: string },
): boolean {
  return args.nodeId === nodeId && belongsTo(place, args);
}

/** Which model has taken an order in place of the ordered one. */
export interface ModelExchange {
  ordered: string;
  taken: string;
}

export function modelExchangeOf({ result }: Pick<BackgroundTask, 'result'>): ModelExchange | undefined {
  return result?.otherModel as ModelExchange | undefined;
}

/**
 * The model that the service did not know when a task failed for that: the one of the settings, where that was tried, too.
 * Another order would make nothing until the settings name another one.
 */
export function refusedModelOf({
  status,
  result,
}: Pick<BackgroundTask, 'status' | 'result'>): string | undefined {
  return status === 'failed' && result?.refusedModel ? String(result.refusedModel) : undefined;
}

/**
 * Whether a node that failed for its model is held up: another order would be refused once more. `named` is the model that
 * the node names now, `ofSettings` that of the settings; empty where no other can do its work.
 */
export function isModelStillRefused(
  task: Pick<BackgroundTask, 'status' | 'result' | 'args'>,
  { named, ofSettings }: { named?: string; ofSettings?: string },
): boolean {
  const refused = refusedModelOf(task);
  if (!refused || (named && named !== task.args.model && named !== refused)) return false;
  return !ofSettings || ofSettings === refused;
}

/** Whether the user has deleted a task that is still stored, for what it has paid: the lists that people see leave it out. */
export function isDeleted({ result }: Pick<BackgroundTask, 'result'>): boolean {
  return result?.isDeleted === true;
}

export function isMediaTaskType(type: string): boolean {
  return generationKindOf(type) !== undefined;
}

/** Whether tasks of this type are shown to the user among the media tasks. */
export function isMediaQueueTaskType(type: string): boolean {
  return isMediaTaskType(type) || type === 'zeravuraru-render';
}

export function isTerminalStatus(status: TaskStatus): boolean {
  return !UNFINISHED.includes(status);
}

/** Whether the task was given up only because time ran out: the remote job may still finish. */
export function isPollTimeoutError(error: string | undefined): boolean {
  return error === 'Task timed out' || error === 'Video generation timed out';
}
