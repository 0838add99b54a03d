export type * from './ScheduledTask';
