/** Task types that share the media slots, in the order of the task list's filters. */
export const MEDIA_TASK_TYPES = [
  'generate-image',
  'generate-text',
  'generate-reverse-prompt',
  'generate-audio',
  'generate-ai-music',
  'generate-sfx',
  'generate-voice-clone',
  'generate-multi-dialogue',
  'generate-video',
  'video-vudezi',
] as const;

export type TaskType = (typeof MEDIA_TASK_TYPES)[number] | 'zeravuraru-render' | 'run-scheduled-task';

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

export function isMediaTaskType(type: string): boolean {
  return (MEDIA_TASK_TYPES as readonly string[]).includes(type);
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
