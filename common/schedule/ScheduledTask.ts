/** Which feeds a digest reads, and how far back. */
export interface InspirationSummaryConfig {
  scope: { mode: 'all' | 'categories' | 'feeds'; categoryIds?: number[]; feedIds?: number[] };
  lookback: { value: number; unit: 'hours' | 'days' };
}

/** A named job that runs on a cron schedule, or when the user asks for it. Times are in ms. */
export interface ScheduledTask {
  id: string;
  type: 'inspiration-summary';
  name: string;
  enabled: boolean;
  cron: string;
  prompt: string;
  config: InspirationSummaryConfig;
  lastRunAt: number | null;
  nextRunAt: number | null;
  createdAt: number;
  updatedAt: number;
  /** How many reports go with it when it is deleted. */
  reportCount: number;
}

export interface ScheduledTaskRun {
  id: string;
  taskId: string;
  status: 'queued' | 'running' | 'completed' | 'failed' | 'cancelled';
  startedAt: number;
  finishedAt: number | null;
  error: string | null;
  entryCount: number | null;
  trigger: 'cron' | 'manual';
  queueTaskId: string | null;
}

/** A daily report as lists show it. */
export interface DailyReportSummary {
  id: string;
  taskId: string;
  title: string;
  entryCount: number;
  periodStart: number;
  periodEnd: number;
  readAt: number | null;
  createdAt: number;
}

/** An article that a report was written from. */
export interface InspirationReportSource {
  feedTitle: string;
  title: string;
  url: string;
}

export interface InspirationDailyReport extends DailyReportSummary {
  runId: string;
  contentMd: string;
  sources: InspirationReportSource[];
}
