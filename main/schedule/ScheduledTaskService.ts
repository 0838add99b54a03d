import { randomUUID } from 'node:crypto';
import { Cron } from 'croner';
import { messageOf } from '../../common/errors';
import {
  CRON_FIELDS,
  type DailyReportSummary,
  type InspirationDailyReport,
  type InspirationReportSource,
  nextCronRunAt,
  type ScheduledTask,
  type ScheduledTaskRun,
  validateCronExpression,
} from '../../common/schedule';
import { type BackgroundTask, isTerminalStatus } from '../../common/tasks';
import type { Database, SqlValue } from '../../platform/database';
import { explainFailure } from '../requests';
import { taskQueueService } from '../tasks';
import { readTimeZone } from './readTimeZone';
import {
  type FullReportRow,
  prepareScheduleTables,
  REPORT_SUMMARY_COLUMNS,
  type ReportRow,
  type RunRow,
  type TaskRow,
  toReport,
  toReportSummary,
  toRun,
  toTask,
} from './scheduleTables';

/** Does the work of one kind of task. */
export interface ScheduledTaskHandler {
  type: ScheduledTask['type'];
  /** The signal is raised when the run is cancelled or takes too long, and when the program ends. */
  run(work: { task: ScheduledTask; runId: string; signal: AbortSignal }): Promise<ScheduledWork>;
}

export interface ScheduledWork {
  /** How many items it has dealt with. */
  entryCount: number;
  report?: {
    title: string;
    contentMd: string;
    periodStart: number;
    periodEnd: number;
    sources?: InspirationReportSource[];
  };
}

type NewTask = Pick<ScheduledTask, 'type' | 'name' | 'cron' | 'prompt' | 'config'> & { enabled?: boolean };
type TaskChanges = Partial<Omit<NewTask, 'type'>>;
type QueuedRun = { runId: string; queueTaskId: string };
type Cell = SqlValue | boolean | undefined;
type RunEnd = { status: 'completed' | 'failed' | 'cancelled'; error?: string; entryCount?: number };

const LONGEST_RUN_MS = 10 * 60_000;
const ZONE_LOOK_MS = 60_000;
const INTERRUPTED = 'Interrupted by app restart';
const ACTIVE = "status IN ('queued', 'running')";
const TASKS = `SELECT *, (SELECT COUNT(*) FROM inspiration_daily_reports WHERE task_id = scheduled_tasks.id) AS report_count
 FROM scheduled_tasks`;

const isActive = ({ status }: ScheduledTaskRun) => status === 'queued' || status === 'running';

/**
 * Jobs by the clock. Each enabled task has one cron job; a run goes through the queue of background tasks, so it
 * outlives the program, and no two run at once. What a run leaves behind is a report.
 */
export class ScheduledTaskService {
  private database: Database | undefined;
  private readonly handlers = new Map<string, ScheduledTaskHandler>();
  private readonly jobs = new Map<string, Cron>();
  private runQueued: (taskId: string) => void = () => undefined;
  private zoneWatch: NodeJS.Timeout | undefined;

  /** A later handler of the same type takes the place of the earlier one. */
  registerHandler(handler: ScheduledTaskHandler): void {
    this.handlers.set(handler.type, handler);
  }

  /** Makes the tables ready. Call it before the queue opens, which takes up interrupted runs at once. */
  init(database: Database): void {
    prepareScheduleTables(database);
    this.database = database;
  }

  /** Closes runs that cannot go on, and starts the clocks, once the queue is open. `runQueued` hears of each run that they begin. */
  start(runQueued: (taskId: string) => void = () => undefined): void {
    this.runQueued = runQueued;
    this.resetStaleRuns();
    let zone = readTimeZone();
    this.planAll();
    // A traveller's report of eight o'clock comes at eight wherever he is.
    this.zoneWatch = setInterval(() => {
      const now = readTimeZone();
      if (now === zone) return;
      zone = now;
      this.planAll();
    }, ZONE_LOOK_MS).unref();
  }

  /** Times that pass from now on are not made up for. */
  stop(): void {
    clearInterval(this.zoneWatch);
    for (const id of [...this.jobs.keys()]) this.unscheduleTask(id);
  }

  create({ type, name, cron, prompt, config, enabled = true }: NewTask): string {
    requireValid(cron);
    const id = randomUUID();
    const now = Date.now();
    this.run(
      `INSERT INTO scheduled_tasks (id, type, name, enabled, cron, prompt, config, next_run_at, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      id,
      type,
      name.trim(),
      enabled,
      cron.trim(),
      prompt,
      JSON.stringify(config),
      enabled ? nextCronRunAt(cron) : null,
      now,
      now,
    );
    if (enabled) this.scheduleTask(id, cron.trim());
    return id;
  }

  /** Also starts the task's clock anew. */
  update(taskId: string, changes: TaskChanges): void {
    const task = this.getTaskById(taskId);
    if (!task) throw new Error('Task not found');
    if (changes.cron != null) requireValid(changes.cron);
    const cron = changes.cron?.trim() ?? task.cron;
    const enabled = changes.enabled ?? task.enabled;
    this.run(
      `UPDATE scheduled_tasks SET name = ?, cron = ?, prompt = ?, config = ?, enabled = ?, next_run_at = ?, updated_at = ?
       WHERE id = ?`,
      changes.name?.trim() ?? task.name,
      cron,
      changes.prompt ?? task.prompt,
      JSON.stringify(changes.config ?? task.config),
      enabled,
      enabled ? nextCronRunAt(cron) : null,
      Date.now(),
      taskId,
    );
    this.unscheduleTask(taskId);
    if (enabled) this.scheduleTask(taskId, cron);
  }

  toggle(taskId: string, enabled: boolean): void {
    this.update(taskId, { enabled });
  }

  /** With its runs and reports. A run under way ends first. */
  async delete(taskId: string): Promise<void> {
    this.unscheduleTask(taskId);
    const active = this.all<RunRow>(
      `SELECT * FROM scheduled_task_runs WHERE task_id = ? AND ${ACTIVE}`,
      taskId,
    );
    for (const { id } of active) await this.cancelRun(id);
    this.openDatabase().transaction(() => {
      this.run('DELETE FROM scheduled_task_runs WHERE task_id = ?', taskId);
      this.run('DELETE FROM inspiration_daily_reports WHERE task_id = ?', taskId);
      this.run('DELETE FROM scheduled_tasks WHERE id = ?', taskId);
    });
  }

  /** Oldest first. One that cannot be read is left out, and named in the log. */
  list(type?: ScheduledTask['type']): ScheduledTask[] {
    const rows = this.all<TaskRow>(
      `${TASKS} WHERE type = coalesce(?, type) ORDER BY created_at, rowid`,
      type,
    );
    return rows.flatMap((row) => {
      try {
        return toTask(row);
      } catch (error) {
        console.error(`[ScheduledTaskService] Task ${row.id} cannot be read:`, messageOf(error));
        return [];
      }
    });
  }

  getTaskById(taskId: string): ScheduledTask | null {
    const [row] = this.all<TaskRow>(`${TASKS} WHERE id = ?`, taskId);
    return row ? toTask(row) : null;
  }

  /** Runs a task now, whether or not it is enabled. */
  runNow(taskId: string): QueuedRun {
    if (this.hasActiveRun(taskId)) throw new Error('Task already running');
    const run = this.enqueueScheduledRun(taskId, 'manual');
    if (!run) throw new Error('Task not found');
    return run;
  }

  /** Puts a run into the queue. Null when the task is gone, or has a run that waits or works. */
  enqueueScheduledRun(taskId: string, trigger: ScheduledTaskRun['trigger']): QueuedRun | null {
    // In one go: no other run of the task can come between, and none waits without its place in the queue.
    return this.openDatabase().transaction(() => {
      const [task] = this.all<{ name: string }>('SELECT name FROM scheduled_tasks WHERE id = ?', taskId);
      if (!task || this.hasActiveRun(taskId)) return null;
      const runId = randomUUID();
      const queueTaskId = taskQueueService.enqueue('run-scheduled-task', {
        scheduledTaskId: taskId,
        scheduledRunId: runId,
        trigger,
        label: task.name,
      });
      this.run(
        `INSERT INTO scheduled_task_runs (id, task_id, status, started_at, trigger, queue_task_id)
         VALUES (?, ?, 'queued', ?, ?, ?)`,
        runId,
        taskId,
        Date.now(),
        trigger,
        queueTaskId,
      );
      this.refreshNextRunAt(taskId);
      return { runId, queueTaskId };
    });
  }

  /**
   * Carries out a run when its turn has come. A run that was cancelled answers normally; one that the end of the program
   * cuts off stays as it is, and begins anew at the next start.
   */
  async executeQueuedRun(work: {
    scheduledTaskId: string;
    scheduledRunId: string;
    /** Of the queue: raised with an `AbortError` when the run is cancelled, with another one when the program ends. */
    signal: AbortSignal;
  }): Promise<{ entryCount: number; reportId?: string }> {
    const { signal } = work;
    const run = this.getRunById(work.scheduledRunId);
    if (run?.taskId !== work.scheduledTaskId) throw new Error('Scheduled run not found');
    if (!isActive(run)) return { entryCount: run.entryCount ?? 0 };

    const limit = new AbortController();
    const tooLong = new Error('The run took longer than 10 minutes');
    const timer = setTimeout(() => limit.abort(tooLong), LONGEST_RUN_MS);
    this.run("UPDATE scheduled_task_runs SET status = 'running' WHERE id = ?", run.id);
    try {
      return await this.executeScheduledRunCore(run, AbortSignal.any([signal, limit.signal]), signal);
    } catch (error) {
      if (isCancelled(signal)) {
        this.finishRun(run, { status: 'cancelled', error: 'Cancelled' });
        return { entryCount: 0 };
      }
      if (signal.aborted) throw error;
      const failure = limit.signal.aborted ? tooLong : error;
      this.finishRun(run, { status: 'failed', error: explainFailure(failure) });
      throw failure;
    } finally {
      clearTimeout(timer);
    }
  }

  /** Whether a run that waited or worked was cancelled. Then it stays cancelled, whatever its work still brings. */
  async cancelRun(runId: string): Promise<boolean> {
    const run = this.getRunById(runId);
    if (!run || !this.finishRun(run, { status: 'cancelled', error: 'Cancelled' })) return false;
    if (run.queueTaskId) await taskQueueService.cancel(run.queueTaskId);
    return true;
  }

  /** Closes the run of a background task that has ended without it: cancelled while it waited, say. */
  closeRunOf({ args, status, error }: BackgroundTask): void {
    const run = this.getRunById(String(args.scheduledRunId));
    if (!run) return;
    if (status === 'cancelled') this.finishRun(run, { status, error: 'Cancelled' });
    else this.finishRun(run, { status: 'failed', error: error ?? INTERRUPTED });
  }

  getRunById(runId: string): ScheduledTaskRun | null {
    const [row] = this.all<RunRow>('SELECT * FROM scheduled_task_runs WHERE id = ?', runId);
    return row ? toRun(row) : null;
  }

  /** Why a run has failed, unless the one before it had failed, too. Those that were broken off don't count. */
  findNewFailure(runId: string): string | undefined {
    const run = this.getRunById(runId);
    if (run?.status !== 'failed') return undefined;
    const [before] = this.all<{ status: string }>(
      `SELECT status FROM scheduled_task_runs WHERE task_id = ? AND status IN ('completed', 'failed') AND error IS NOT ?
         AND rowid < (SELECT rowid FROM scheduled_task_runs WHERE id = ?) ORDER BY rowid DESC LIMIT 1`,
      run.taskId,
      INTERRUPTED,
      runId,
    );
    return before?.status === 'failed' ? undefined : (run.error ?? '');
  }

  /** Newest first. */
  listRuns(taskId: string, limit = 20): ScheduledTaskRun[] {
    return this.all<RunRow>(
      'SELECT * FROM scheduled_task_runs WHERE task_id = ? ORDER BY started_at DESC, rowid DESC LIMIT ?',
      taskId,
      limit,
    ).map(toRun);
  }

  /** Newest first. */
  listReports(limit = 50, offset = 0): DailyReportSummary[] {
    return this.all<ReportRow>(
      `SELECT ${REPORT_SUMMARY_COLUMNS} FROM inspiration_daily_reports
       ORDER BY created_at DESC, rowid DESC LIMIT ? OFFSET ?`,
      limit,
      offset,
    ).map(toReportSummary);
  }

  getReport(reportId: string): InspirationDailyReport | null {
    const [row] = this.all<FullReportRow>('SELECT * FROM inspiration_daily_reports WHERE id = ?', reportId);
    return row ? toReport(row) : null;
  }

  /** Whether it was unread until now. */
  markReportRead(reportId: string): boolean {
    const sql = 'UPDATE inspiration_daily_reports SET read_at = ? WHERE id = ? AND read_at IS NULL';
    return this.run(sql, Date.now(), reportId) > 0;
  }

  deleteReport(reportId: string): boolean {
    return this.run('DELETE FROM inspiration_daily_reports WHERE id = ?', reportId) > 0;
  }

  getUnreadReportCount(): number {
    const sql = 'SELECT COUNT(*) AS count FROM inspiration_daily_reports WHERE read_at IS NULL';
    return this.all<{ count: number }>(sql)[0]!.count;
  }

  private async executeScheduledRunCore(
    run: ScheduledTaskRun,
    signal: AbortSignal,
    queueSignal: AbortSignal,
  ): Promise<{ entryCount: number; reportId?: string }> {
    const task = this.getTaskById(run.taskId);
    if (!task) throw new Error('Task not found');
    const handler = this.handlers.get(task.type);
    if (!handler) throw new Error(`No handler for type ${task.type}`);
    const { entryCount, report } = await handler.run({ task, runId: run.id, signal });
    if (isCancelled(queueSignal)) throw queueSignal.reason;

    // All or nothing: a run that is begun anew after a crash has left no report.
    return this.openDatabase().transaction(() => {
      const finishedAt = Date.now();
      if (!this.finishRun(run, { status: 'completed', entryCount }, finishedAt)) return { entryCount: 0 };
      this.run('UPDATE scheduled_tasks SET last_run_at = ? WHERE id = ?', finishedAt, run.taskId);
      return { entryCount, reportId: report && this.insertReport(run, entryCount, report) };
    });
  }

  private insertReport(
    run: ScheduledTaskRun,
    entryCount: number,
    report: NonNullable<ScheduledWork['report']>,
  ): string {
    const id = randomUUID();
    this.run(
      `INSERT INTO inspiration_daily_reports
         (id, task_id, run_id, title, content_md, entry_count, period_start, period_end, created_at, sources_json)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      id,
      run.taskId,
      run.id,
      report.title,
      report.contentMd,
      entryCount,
      report.periodStart,
      report.periodEnd,
      Date.now(),
      JSON.stringify(report.sources ?? []),
    );
    return id;
  }

  /** Writes the end of a run, unless it has one. */
  private finishRun({ id, taskId }: ScheduledTaskRun, end: RunEnd, finishedAt = Date.now()): boolean {
    const isFirstEnd = this.run(
      `UPDATE scheduled_task_runs SET status = ?, finished_at = ?, error = ?, entry_count = ? WHERE id = ? AND ${ACTIVE}`,
      end.status,
      finishedAt,
      end.error,
      end.entryCount,
      id,
    );
    if (isFirstEnd) this.refreshNextRunAt(taskId);
    return isFirstEnd > 0;
  }

  private hasActiveRun(taskId: string): boolean {
    const sql = `SELECT 1 FROM scheduled_task_runs WHERE task_id = ? AND ${ACTIVE} LIMIT 1`;
    return this.all(sql, taskId).length > 0;
  }

  /** Runs of the time before this start that the queue does not take up again. */
  private resetStaleRuns(): void {
    for (const row of this.all<RunRow>(`SELECT * FROM scheduled_task_runs WHERE ${ACTIVE}`)) {
      const queued = row.queue_task_id ? taskQueueService.getTaskById(row.queue_task_id) : undefined;
      if (!queued) this.finishRun(toRun(row), { status: 'failed', error: INTERRUPTED });
      else if (isTerminalStatus(queued.status)) this.closeRunOf(queued);
    }
  }

  /** Starts the clocks of all enabled tasks anew. */
  private planAll(): void {
    const tasks = this.all<{ id: string; cron: string }>(
      'SELECT id, cron FROM scheduled_tasks WHERE enabled = 1',
    );
    for (const { id, cron } of tasks) {
      this.refreshNextRunAt(id);
      try {
        this.scheduleTask(id, cron);
      } catch (error) {
        console.error(`[ScheduledTaskService] Task ${id} has no usable schedule:`, messageOf(error));
      }
    }
  }

  private scheduleTask(taskId: string, cron: string): void {
    this.unscheduleTask(taskId);
    const fire = () => {
      try {
        if (this.enqueueScheduledRun(taskId, 'cron')) this.runQueued(taskId);
      } catch (error) {
        console.error(`[ScheduledTaskService] cron enqueue failed for ${taskId}:`, messageOf(error));
      }
    };
    this.jobs.set(taskId, new Cron(cron, { ...CRON_FIELDS, unref: true }, fire));
  }

  private unscheduleTask(taskId: string): void {
    this.jobs.get(taskId)?.stop();
    this.jobs.delete(taskId);
  }

  private refreshNextRunAt(taskId: string): void {
    const sql = 'SELECT cron, enabled FROM scheduled_tasks WHERE id = ?';
    const [task] = this.all<{ cron: string; enabled: number }>(sql, taskId);
    if (!task) return;
    // A damaged schedule must not keep its run from ending.
    const next =
      task.enabled === 1 && validateCronExpression(task.cron).valid ? nextCronRunAt(task.cron) : null;
    this.run(
      'UPDATE scheduled_tasks SET next_run_at = ?, updated_at = ? WHERE id = ?',
      next,
      Date.now(),
      taskId,
    );
  }

  private all<Row>(sql: string, ...args: Cell[]): Row[] {
    return this.openDatabase().execute<Row>({ sql, args }).rows;
  }

  /** Answers how many rows have changed. */
  private run(sql: string, ...args: Cell[]): number {
    return this.openDatabase().execute({ sql, args }).rowsAffected;
  }

  private openDatabase(): Database {
    if (!this.database) throw new Error('ScheduledTaskService not initialized');
    return this.database;
  }
}

function requireValid(cron: string): void {
  const check = validateCronExpression(cron);
  if (!check.valid) throw new Error(check.error);
}

/** Not when the program ends. */
function isCancelled(signal: AbortSignal): boolean {
  return signal.aborted && signal.reason?.name === 'AbortError';
}

export const scheduledTaskService = new ScheduledTaskService();

export const findNewFailure = (runId: string) => scheduledTaskService.findNewFailure(runId);
