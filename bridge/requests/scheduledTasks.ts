/*
 * Types the requests by which a window keeps scheduled tasks, starts and cancels their runs, and
 * reads the daily reports. Each key pairs what is asked with an answer in the `IpcResult`
 * envelope. Runs are listed by the id of their task, while reports are reached by ids of their
 * own.
 */
import type {
  DailyReportSummary,
  InspirationDailyReport,
  ScheduledTask,
  ScheduledTaskRun,
} from '../../common/schedule';
import type { IpcResult } from '../envelope';

type NewScheduledTask = Pick<ScheduledTask, 'type' | 'name' | 'cron' | 'prompt' | 'config'> & {
  enabled?: boolean;
};
/**
 * `type` is left out, so this request cannot change it; the other fields are optional, and `{
 * taskId, enabled: false }` is already a whole change.
 */
type ScheduledTaskChange = { taskId: string } & Partial<Omit<NewScheduledTask, 'type'>>;

/**
 * This `success` is apart from the envelope's own outcome, so read both.
 */
type Done = IpcResult<{ success: boolean }>;

export interface ScheduledTaskRequests {
  'scheduledTasks:list': {
    ask: { type?: ScheduledTask['type'] } | undefined;
    answer: IpcResult<ScheduledTask[]>;
  };
  'scheduledTasks:get': { ask: { taskId: string }; answer: IpcResult<ScheduledTask> };
  'scheduledTasks:create': { ask: NewScheduledTask; answer: IpcResult<{ taskId: string }> };
  'scheduledTasks:update': { ask: ScheduledTaskChange; answer: Done };
  'scheduledTasks:delete': { ask: { taskId: string }; answer: Done };
  'scheduledTasks:toggle': { ask: { taskId: string; enabled: boolean }; answer: Done };
  'scheduledTasks:runNow': {
    ask: { taskId: string };
    /**
     * `runId` is what "scheduledTasks:cancelRun" takes.
     */
    answer: IpcResult<{ runId: string; queueTaskId: string }>;
  };
  'scheduledTasks:cancelRun': { ask: { runId: string }; answer: Done };
  'scheduledTasks:listRuns': {
    ask: { taskId: string; limit?: number };
    answer: IpcResult<ScheduledTaskRun[]>;
  };
  'scheduledTasks:listReports': {
    ask: { limit?: number; offset?: number } | undefined;
    answer: IpcResult<DailyReportSummary[]>;
  };
  'scheduledTasks:getReport': { ask: { reportId: string }; answer: IpcResult<InspirationDailyReport> };
  'scheduledTasks:markReportRead': { ask: { reportId: string }; answer: Done };
  'scheduledTasks:deleteReport': { ask: { reportId: string }; answer: Done };
  'scheduledTasks:getUnreadReportCount': { ask: undefined; answer: IpcResult<{ count: number }> };
}
