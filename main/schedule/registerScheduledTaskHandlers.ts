/*
 * Binds the scheduledTasks channels to the schedule service, so windows can manage tasks, runs and
 * reports through one set of handlers. Each handler passes its payload on to the service and wraps
 * the result with ipcOk; a refusal is thrown, and the wrapper around the handler turns it into a
 * failed answer carrying the error's message. Handlers that change runs then broadcast them for
 * the task concerned, and those that may change the number of unread reports refresh the badge, in
 * both cases after the service has done its work.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { type ScheduledTask, validateCronExpression } from '../../common/schedule';
import { answer, registerIpcHandler } from '../requests';
import { inspirationBadgeService } from './InspirationBadgeService';
import { scheduledTaskService as service } from './ScheduledTaskService';
import { scheduledTaskRunsBroadcast } from './scheduledTaskRuns';
import { validateDigestTaskConfig } from './validateDigestTaskConfig';

/** What windows may ask about schedules, their runs and reports. */
export function registerScheduledTaskHandlers(): void {
  const { scheduledTasks } = IPC_CHANNELS;
  const done = () => ipcOk({ success: true });

  registerIpcHandler(
    scheduledTasks.list,
    answer('Failed to list scheduled tasks', (ask) => ipcOk(service.list(ask?.type))),
  );
  registerIpcHandler(
    scheduledTasks.get,
    answer('Failed to get scheduled task', ({ taskId }) =>
      ipcOk(found(service.getTaskById(taskId), 'Task not found')),
    ),
  );
  registerIpcHandler(
    scheduledTasks.create,
    answer('Failed to create scheduled task', (task) => {
      // Runs before the service is called, so a refused task is never stored.
      check(task);
      return ipcOk({ taskId: service.create(task) });
    }),
  );
  registerIpcHandler(
    scheduledTasks.update,
    answer('Failed to update scheduled task', ({ taskId, ...changes }) => {
      // Changes may be partial: an update that names only cron is checked for cron alone.
      check(changes);
      service.update(taskId, changes);
      return done();
    }),
  );
  registerIpcHandler(
    scheduledTasks.delete,
    answer('Failed to delete scheduled task', async ({ taskId }) => {
      await service.delete(taskId);
      // Waits for the deletion, because a task's reports go with it and the unread count may drop.
      inspirationBadgeService.refresh();
      return done();
    }),
  );
  registerIpcHandler(
    scheduledTasks.toggle,
    answer('Failed to toggle scheduled task', ({ taskId, enabled }) => {
      service.toggle(taskId, enabled);
      return done();
    }),
  );

  registerIpcHandler(
    scheduledTasks.runNow,
    answer('Failed to run scheduled task', ({ taskId }) => {
      const run = service.runNow(taskId);
      scheduledTaskRunsBroadcast.broadcast(taskId);
      return ipcOk(run);
    }),
  );
  registerIpcHandler(
    scheduledTasks.cancelRun,
    answer('Failed to cancel run', async ({ runId }) => {
      // Read before cancelling, since the request names only the run while the broadcast needs its
      // task. Cancelling a run a second time gives success false and broadcasts nothing.
      const run = service.getRunById(runId);
      const success = await service.cancelRun(runId);
      if (success && run) scheduledTaskRunsBroadcast.broadcast(run.taskId);
      return ipcOk({ success });
    }),
  );
  registerIpcHandler(
    scheduledTasks.listRuns,
    answer('Failed to list task runs', ({ taskId, limit }) => ipcOk(service.listRuns(taskId, limit))),
  );

  registerIpcHandler(
    scheduledTasks.listReports,
    answer('Failed to list daily reports', (ask) => ipcOk(service.listReports(ask?.limit, ask?.offset))),
  );
  registerIpcHandler(
    scheduledTasks.getReport,
    answer('Failed to get daily report', ({ reportId }) =>
      ipcOk(found(service.getReport(reportId), 'Report not found')),
    ),
  );
  registerIpcHandler(
    scheduledTasks.markReportRead,
    answer('Failed to mark report read', ({ reportId }) => {
      service.markReportRead(reportId);
      inspirationBadgeService.refresh();
      return done();
    }),
  );
  registerIpcHandler(
    scheduledTasks.deleteReport,
    answer('Failed to delete daily report', ({ reportId }) => {
      if (!service.deleteReport(reportId)) throw new Error('Report not found');
      inspirationBadgeService.refresh();
      return done();
    }),
  );
  registerIpcHandler(
    scheduledTasks.getUnreadReportCount,
    answer('Failed to get unread count', () => ipcOk({ count: service.getUnreadReportCount() })),
  );
}

/** Refuses a schedule or configuration that cannot be kept, if the change names one. */
function check({ cron, config }: Partial<Pick<ScheduledTask, 'cron' | 'config'>>): void {
  // A null cron counts as absent, but an empty string is checked and refused. For config only
  // undefined is skipped. Cron comes first, so its error wins when both are bad.
  const checked = cron == null ? undefined : validateCronExpression(cron);
  if (checked?.valid === false) throw new Error(checked.error);
  const problem = config === undefined ? undefined : validateDigestTaskConfig(config);
  if (problem) throw new Error(problem);
}

/**
 * Turns the service's null for an unknown id into a failed answer with the given message.
 */
function found<Item>(item: Item | null, message: string): Item {
  if (item === null) throw new Error(message);
  return item;
}
