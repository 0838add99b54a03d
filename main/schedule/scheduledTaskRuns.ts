/*
 * Links scheduled tasks to the queue of background tasks and to the windows. The handler checks
 * the ids of a queued run and leaves its execution to the service; the broadcast reads a task's
 * runs back from the same service and sends them out.
 */
import { IPC_CHANNELS } from '../../bridge';
import { sendToAllWindows } from '../requests';
import type { RunTaskHandler } from '../tasks';
import { scheduledTaskService } from './ScheduledTaskService';

/** In runs. */
const LONGEST_HISTORY = 30;

/** The runs in the queue of background tasks. */
export const scheduledTaskRunHandler: RunTaskHandler = {
  type: 'run-scheduled-task',
  async run(args, _destDir, { signal }) {
    // Without the fallback, a missing id would become the text 'undefined' and pass the check
    // below.
    const scheduledTaskId = String(args.scheduledTaskId ?? '');
    const scheduledRunId = String(args.scheduledRunId ?? '');
    if (!scheduledTaskId || !scheduledRunId)
      throw new Error('scheduledTaskId and scheduledRunId are required');
    const done = await scheduledTaskService.executeQueuedRun({ scheduledTaskId, scheduledRunId, signal });
    return { result: { scheduledTaskId, scheduledRunId, ...done }, paths: [] };
  },
};

export const scheduledTaskRunsBroadcast = {
  /** Sends the latest runs of a task to all windows. */
  broadcast(taskId: string): void {
    const runs = scheduledTaskService.listRuns(taskId, LONGEST_HISTORY);
    sendToAllWindows(IPC_CHANNELS.scheduledTasks.onRunsUpdated, { taskId, runs });
  },
};
