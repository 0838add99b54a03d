export type * from './ScheduledTask';
export { DEFAULT_SUMMARY_CONFIG, DEFAULT_SUMMARY_CRON } from './summaryDefaults';
export { CRON_FIELDS, type CronCheck, nextCronRunAt, validateCronExpression } from './validateCronExpression';
