/*
 * Default settings for a digest that reads all feeds over the past 24 hours.
 */
import type { InspirationSummaryConfig } from './ScheduledTask';

export const DEFAULT_SUMMARY_CONFIG: InspirationSummaryConfig = {
  scope: { mode: 'all' },
  lookback: { value: 24, unit: 'hours' },
};

/** Every day at eight. */
export const DEFAULT_SUMMARY_CRON = '0 8 * * *';
