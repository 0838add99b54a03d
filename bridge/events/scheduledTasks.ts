import type { ScheduledTaskRun } from '../../common/schedule';

export interface ScheduledTaskEvents {
  /** The latest runs of one task, newest first. */
  'scheduledTasks:runsUpdated': { taskId: string; runs: ScheduledTaskRun[] };
  'scheduledTasks:unreadChanged': { count: number };
}
