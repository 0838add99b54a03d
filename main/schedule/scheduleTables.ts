/*
 * Creates the tables for scheduled tasks, their runs and the inspiration reports, and turns rows
 * read from them into the objects the rest of the program uses. Row types keep the column names,
 * and the converters rename them, make a boolean of the enabled number and parse the JSON columns.
 * Damage is met in two ways: a broken task configuration throws, while broken report sources are
 * left out. A new column has to be added to the tables, to its row type and to its converter
 * together.
 */
import { isPlainObject, textOf, tryParseJson } from '../../common/json';
import type {
  DailyReportSummary,
  InspirationDailyReport,
  InspirationReportSource,
  ScheduledTask,
  ScheduledTaskRun,
} from '../../common/schedule';
import { addMissingColumn, type Database } from '../../platform/database';

/**
 * No foreign keys tie runs and reports to a task, so deleting a task does not by itself remove
 * them. The index on read_at is partial: it holds only unread reports and does not grow with those
 * already read.
 */
const TABLES = `
CREATE TABLE IF NOT EXISTS scheduled_tasks (
  id TEXT PRIMARY KEY,
  type TEXT NOT NULL,
  name TEXT NOT NULL,
  enabled INTEGER NOT NULL DEFAULT 1,
  cron TEXT NOT NULL,
  prompt TEXT NOT NULL,
  config TEXT NOT NULL,
  last_run_at INTEGER,
  next_run_at INTEGER,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS scheduled_task_runs (
  id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL,
  status TEXT NOT NULL,
  started_at INTEGER NOT NULL,
  finished_at INTEGER,
  error TEXT,
  entry_count INTEGER,
  trigger TEXT NOT NULL DEFAULT 'cron'
);
CREATE TABLE IF NOT EXISTS inspiration_daily_reports (
  id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL,
  run_id TEXT NOT NULL,
  title TEXT NOT NULL,
  content_md TEXT NOT NULL,
  entry_count INTEGER NOT NULL DEFAULT 0,
  period_start INTEGER NOT NULL,
  period_end INTEGER NOT NULL,
  read_at INTEGER,
  created_at INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_reports_created ON inspiration_daily_reports (created_at DESC);
CREATE INDEX IF NOT EXISTS idx_reports_task ON inspiration_daily_reports (task_id);
CREATE INDEX IF NOT EXISTS idx_reports_unread ON inspiration_daily_reports (read_at) WHERE read_at IS NULL;
CREATE INDEX IF NOT EXISTS idx_runs_task ON scheduled_task_runs (task_id, started_at DESC);
`;

/** Makes the tables of schedules, their runs and reports, or brings those of earlier versions up to date. */
export function prepareScheduleTables(database: Database): void {
  // Runs first, so that the tables exist when columns are added. IF NOT EXISTS leaves a table that
  // is there as it is, which is why later columns need the calls below.
  database.script(TABLES);
  // May be null, since runs stored before the column existed have no entry in the queue to name.
  addMissingColumn(database, 'scheduled_task_runs', 'queue_task_id', 'TEXT');
  // A NOT NULL column needs a default for the rows already there; '[]' is read back as a report
  // without sources.
  addMissingColumn(database, 'inspiration_daily_reports', 'sources_json', "TEXT NOT NULL DEFAULT '[]'");
}

export interface TaskRow {
  id: string;
  type: ScheduledTask['type'];
  name: string;
  enabled: number;
  cron: string;
  prompt: string;
  config: string;
  last_run_at: number | null;
  next_run_at: number | null;
  created_at: number;
  updated_at: number;
  /**
   * Not a column of scheduled_tasks: the query that reads the row has to supply the count.
   */
  report_count: number;
}

/** Throws when the configuration is damaged. */
export function toTask(row: TaskRow): ScheduledTask {
  const config: unknown = JSON.parse(row.config);
  // Valid JSON such as 3 or null gets past the parser and is refused here. The fields inside are
  // not checked, and the cast below takes them as they are.
  if (!isPlainObject(config)) throw new Error('Invalid task config');
  return {
    id: row.id,
    type: row.type,
    name: row.name,
    enabled: row.enabled === 1,
    cron: row.cron,
    prompt: row.prompt,
    config: config as unknown as ScheduledTask['config'],
    lastRunAt: row.last_run_at,
    nextRunAt: row.next_run_at,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    reportCount: row.report_count,
  };
}

export interface RunRow {
  id: string;
  task_id: string;
  status: ScheduledTaskRun['status'];
  started_at: number;
  finished_at: number | null;
  error: unknown;
  entry_count: number | null;
  trigger: string;
  queue_task_id: string | null;
}

/**
 * Any trigger other than 'manual' counts as 'cron', the default of the column.
 */
export function toRun(row: RunRow): ScheduledTaskRun {
  return {
    id: row.id,
    taskId: row.task_id,
    status: row.status,
    startedAt: row.started_at,
    finishedAt: row.finished_at,
    error: textOf(row.error) ?? null,
    entryCount: row.entry_count,
    trigger: row.trigger === 'manual' ? 'manual' : 'cron',
    queueTaskId: row.queue_task_id,
  };
}

/**
 * Has the same fields as REPORT_SUMMARY_COLUMNS lists, so a change to one needs the same change in
 * the other.
 */
export interface ReportRow {
  id: string;
  task_id: string;
  title: string;
  entry_count: number;
  period_start: number;
  period_end: number;
  read_at: number | null;
  created_at: number;
}

/** What a list of reports needs: their texts may be long. */
export const REPORT_SUMMARY_COLUMNS =
  'id, task_id, title, entry_count, period_start, period_end, read_at, created_at';

export function toReportSummary(row: ReportRow): DailyReportSummary {
  return {
    id: row.id,
    taskId: row.task_id,
    title: row.title,
    entryCount: row.entry_count,
    periodStart: row.period_start,
    periodEnd: row.period_end,
    readAt: row.read_at,
    createdAt: row.created_at,
  };
}

/**
 * These three columns are not among the summary columns, so a query for full reports must select
 * them as well.
 */
export interface FullReportRow extends ReportRow {
  run_id: string;
  content_md: string;
  sources_json: unknown;
}

export function toReport(row: FullReportRow): InspirationDailyReport {
  return {
    ...toReportSummary(row),
    runId: row.run_id,
    contentMd: row.content_md,
    sources: readSources(row.sources_json),
  };
}

/** Those that name feed, title and address. */
function readSources(json: unknown): InspirationReportSource[] {
  // Anything but a string that parses to an array ends as an empty list, so a report stays
  // readable without its sources.
  const sources = typeof json === 'string' ? tryParseJson(json) : undefined;
  if (!Array.isArray(sources)) return [];
  // An empty array drops an entry. From [{ feedTitle: ' A ', title: 'B', url: 'u' }, { title: 'C'
  // }] one source remains, with the feed title 'A'.
  return sources.flatMap((source) => {
    if (!isPlainObject(source)) return [];
    const [feedTitle, title, url] = [source.feedTitle, source.title, source.url].map((text) =>
      textOf(text)?.trim(),
    );
    return feedTitle && title && url ? [{ feedTitle, title, url }] : [];
  });
}
