import { create } from 'zustand';
import type { AskOf, IpcResult } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import type { InspirationCategory, InspirationFeed } from '../../../common/feeds';
import type {
  DailyReportSummary,
  InspirationDailyReport,
  ScheduledTask,
  ScheduledTaskRun,
} from '../../../common/schedule';
import { dataOf } from '../dataOf';
import { loadInto } from '../loadInto';

interface Facts {
  tasks: ScheduledTask[];
  /** The latest runs of `runsTaskId`, newest first. */
  runs: ScheduledTaskRun[];
  runsTaskId: string | null;
  /** Per task the run that waits or works, if any. */
  activeRunsByTaskId: Record<string, ScheduledTaskRun | undefined>;
  reports: DailyReportSummary[];
  selectedReport: InspirationDailyReport | null;
  categories: InspirationCategory[];
  feeds: InspirationFeed[];
  unreadCount: number;
  loading: boolean;
  reportsLoading: boolean;
  /** The last failure; loading the tasks clears it. */
  error: string | null;
}

/** Verbs answer whether they succeeded; a failure's text is in `error`. */
interface Verbs {
  loadTasks(): Promise<void>;
  /** Answers the new task's id. */
  createTask(task: AskOf<'scheduledTasks:create'>): Promise<string | undefined>;
  updateTask(change: AskOf<'scheduledTasks:update'>): Promise<boolean>;
  deleteTask(taskId: string): Promise<boolean>;
  toggleTask(taskId: string, enabled: boolean): Promise<boolean>;
  runNow(taskId: string): Promise<boolean>;
  cancelRun(runId: string): Promise<boolean>;
  loadRuns(taskId: string): Promise<void>;
  /** The categories and feeds a task may be limited to. */
  loadInspirationOptions(): Promise<void>;
  loadReports(): Promise<void>;
  loadReport(reportId: string): Promise<InspirationDailyReport | undefined>;
  markReportRead(reportId: string): Promise<void>;
  deleteReport(reportId: string): Promise<boolean>;
  initUnread(): Promise<void>;
  /** Follows the runs of all tasks until the returned function is called. */
  subscribeRuns(): () => void;
  subscribeUnread(): () => void;
}

const isActive = ({ status }: ScheduledTaskRun) => status === 'queued' || status === 'running';

/** The jobs that run on a schedule, their runs, and the daily reports those leave. */
export const useScheduledTaskStore = create<Facts & Verbs>()((set, get) => {
  /** The answer's data, or nothing with the failure kept in `error`. */
  function read<Data>(answer: IpcResult<Data>, fallback: string): NonNullable<Data> | undefined {
    try {
      return dataOf(answer, fallback);
    } catch (error) {
      set({ error: messageOf(error, fallback) });
      return undefined;
    }
  }

  async function change(request: Promise<IpcResult<unknown>>, fallback: string): Promise<boolean> {
    if (!read(await request, fallback)) return false;
    await get().loadTasks();
    return true;
  }

  return {
    tasks: [],
    runs: [],
    runsTaskId: null,
    activeRunsByTaskId: {},
    reports: [],
    selectedReport: null,
    categories: [],
    feeds: [],
    unreadCount: 0,
    loading: false,
    reportsLoading: false,
    error: null,

    loadTasks: () =>
      loadInto(
        set,
        { loading: 'loading', error: 'error' },
        appBridge.scheduledTasks.list(),
        'Failed to load tasks',
        (tasks) => ({ tasks }),
      ),
    async createTask(task) {
      const created = read(await appBridge.scheduledTasks.create(task), 'Failed to create task');
      if (created) await get().loadTasks();
      return created?.taskId;
    },
    updateTask: (task) => change(appBridge.scheduledTasks.update(task), 'Failed to update task'),
    deleteTask: (taskId) => change(appBridge.scheduledTasks.delete({ taskId }), 'Failed to delete task'),
    toggleTask: (taskId, enabled) =>
      change(appBridge.scheduledTasks.toggle({ taskId, enabled }), 'Failed to toggle task'),

    async runNow(taskId) {
      if (!read(await appBridge.scheduledTasks.runNow({ taskId }), 'Failed to run task')) return false;
      // The new run is the task's active one, unless it has ended already.
      await get().loadRuns(taskId);
      return true;
    },
    async cancelRun(runId) {
      const answer = await appBridge.scheduledTasks.cancelRun({ runId });
      return read(answer, 'Failed to cancel run')?.success ?? false;
    },
    async loadRuns(taskId) {
      const answer = await appBridge.scheduledTasks.listRuns({ taskId, limit: 30 });
      if (!answer.success) return;
      const runs = answer.data;
      set(({ activeRunsByTaskId }) => ({
        runs,
        runsTaskId: taskId,
        activeRunsByTaskId: { ...activeRunsByTaskId, [taskId]: runs.find(isActive) },
      }));
    },

    async loadInspirationOptions() {
      const [categories, feeds] = await Promise.all([
        appBridge.inspiration.getCategories().catch(() => undefined),
        appBridge.inspiration.getFeeds().catch(() => undefined),
      ]);
      set({
        categories: categories?.success ? categories.data : [],
        feeds: feeds?.success ? feeds.data : [],
      });
    },

    async loadReports() {
      set({ reportsLoading: true });
      const fallback = 'Failed to load reports';
      try {
        set({ reports: dataOf(await appBridge.scheduledTasks.listReports({ limit: 100 }), fallback) });
      } catch (error) {
        set({ error: messageOf(error, fallback) });
      } finally {
        set({ reportsLoading: false });
      }
    },
    async loadReport(reportId) {
      const report = read(await appBridge.scheduledTasks.getReport({ reportId }), 'Failed to load report');
      if (report) set({ selectedReport: report });
      return report;
    },
    async markReportRead(reportId) {
      await appBridge.scheduledTasks.markReportRead({ reportId });
      const readAt = Date.now();
      set(({ reports, selectedReport }) => ({
        reports: reports.map((report) => (report.id === reportId ? { ...report, readAt } : report)),
        selectedReport: selectedReport?.id === reportId ? { ...selectedReport, readAt } : selectedReport,
      }));
      await get().initUnread();
    },
    async deleteReport(reportId) {
      const answer = await appBridge.scheduledTasks.deleteReport({ reportId });
      if (!read(answer, 'Failed to delete report')) return false;
      set(({ reports, selectedReport }) => ({
        reports: reports.filter(({ id }) => id !== reportId),
        selectedReport: selectedReport?.id === reportId ? null : selectedReport,
      }));
      await get().initUnread();
      return true;
    },

    async initUnread() {
      const answer = await appBridge.scheduledTasks.getUnreadReportCount();
      if (answer.success) set({ unreadCount: answer.data.count });
    },
    subscribeRuns: () =>
      appBridge.scheduledTasks.onRunsUpdated(({ taskId, runs }) => {
        const activeRun = runs.find(isActive);
        set((state) => ({
          // The open history of another task stays.
          runs: state.runsTaskId === taskId ? runs : state.runs,
          activeRunsByTaskId: { ...state.activeRunsByTaskId, [taskId]: activeRun },
        }));
        // A run that has just ended may have written a report.
        if (!activeRun) void get().loadReports();
      }),
    subscribeUnread: () =>
      appBridge.scheduledTasks.onUnreadChanged(({ count }) => set({ unreadCount: count })),
  };
});
