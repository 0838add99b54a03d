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
