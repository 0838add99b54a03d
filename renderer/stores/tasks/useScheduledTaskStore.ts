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
import { latestOnly } from '../latestOnly';
import { loadInto } from '../loadInto';
import { onAccountChange } from '../projects/onAccountChange';

interface Facts {
  tasks: ScheduledTask[];
  /** Per task its latest runs, newest first. */
  runsByTaskId: Record<string, ScheduledTaskRun[] | undefined>;
  /** Per task the run that waits or works, if any. */
  activeRunsByTaskId: Record<string, ScheduledTaskRun | undefined>;
  /** The newest ones. */
  reports: DailyReportSummary[];
  hasOlderReports: boolean;
  /** The report that is open. It is there at once, its text comes with `selectedReport`, or never with `reportError`. */
  selectedReportId: string | null;
  selectedReport: InspirationDailyReport | null;
  reportError: string | null;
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
  /** As many as are there already, so that a list that was led on stays as long. */
  loadReports(): Promise<void>;
  loadOlderReports(): Promise<void>;
  loadReport(reportId: string): Promise<InspirationDailyReport | undefined>;
  markReportRead(reportId: string): Promise<void>;
  deleteReport(reportId: string): Promise<boolean>;
  initUnread(): Promise<void>;
  /** Follows the runs of all tasks until the returned function is called. */
  subscribeRuns(): () => void;
  subscribeUnread(): () => void;
}

const NO_REPORT = { selectedReportId: null, selectedReport: null, reportError: null };

const REPORTS_OF_A_PAGE = 100;

const beginReport = latestOnly();
const beginReports = latestOnly();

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

  /** Answers the one that waits or works. */
  function takeRuns(taskId: string, runs: ScheduledTaskRun[]): ScheduledTaskRun | undefined {
    const activeRun = runs.find(isActive);
    set(({ runsByTaskId, activeRunsByTaskId }) => ({
      runsByTaskId: { ...runsByTaskId, [taskId]: runs },
      activeRunsByTaskId: { ...activeRunsByTaskId, [taskId]: activeRun },
    }));
    return activeRun;
  }

  async function readReports(count: number): Promise<void> {
    const isLatest = beginReports();
    set({ reportsLoading: true });
    const fallback = 'Failed to load reports';
    try {
      const found = dataOf(await appBridge.scheduledTasks.listReports({ limit: count + 1 }), fallback);
      if (isLatest()) set({ reports: found.slice(0, count), hasOlderReports: found.length > count });
    } catch (error) {
      set({ error: messageOf(error, fallback) });
    } finally {
      if (isLatest()) set({ reportsLoading: false });
    }
  }

  async function change(request: Promise<IpcResult<unknown>>, fallback: string): Promise<boolean> {
    if (!read(await request, fallback)) return false;
    await get().loadTasks();
    return true;
  }

  return {
    tasks: [],
    runsByTaskId: {},
    activeRunsByTaskId: {},
    reports: [],
    hasOlderReports: false,
    selectedReportId: null,
    selectedReport: null,
    reportError: null,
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
    async deleteTask(taskId) {
      if (!(await change(appBridge.scheduledTasks.delete({ taskId }), 'Failed to delete task'))) return false;
      // Its reports have gone with it, the open one perhaps among them.
      set(({ selectedReport }) => (selectedReport?.taskId === taskId ? NO_REPORT : {}));
      await Promise.all([get().loadReports(), get().initUnread()]);
      return true;
    },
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
      if (answer.success) takeRuns(taskId, answer.data);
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

    loadReports: () => readReports(Math.max(get().reports.length, REPORTS_OF_A_PAGE)),
    loadOlderReports: () => readReports(get().reports.length + REPORTS_OF_A_PAGE),
    async loadReport(reportId) {
      const isLatest = beginReport();
      set(({ selectedReport }) => ({
        ...NO_REPORT,
        selectedReportId: reportId,
        selectedReport: selectedReport?.id === reportId ? selectedReport : null,
      }));
      const fallback = 'Failed to load report';
      try {
        const report = dataOf(await appBridge.scheduledTasks.getReport({ reportId }), fallback);
        if (isLatest()) set({ selectedReport: report });
        return report;
      } catch (error) {
        if (isLatest()) set({ selectedReport: null, reportError: messageOf(error, fallback) });
        return undefined;
      }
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
      set(({ reports, selectedReportId }) => ({
        reports: reports.filter(({ id }) => id !== reportId),
        ...(selectedReportId === reportId && NO_REPORT),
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
        const activeRun = takeRuns(taskId, runs);
        // It moves on with each run.
        void get().loadTasks();
        // A run that has just ended may have written a report.
        if (!activeRun) void get().loadReports();
      }),
    subscribeUnread: () =>
      appBridge.scheduledTasks.onUnreadChanged(({ count }) => set({ unreadCount: count })),
  };
});

onAccountChange(() => useScheduledTaskStore.setState({ categories: [], feeds: [] }));
