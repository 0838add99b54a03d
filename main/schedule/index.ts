export { registerScheduledTaskHandlers } from './registerScheduledTaskHandlers';
export type { ScheduledTaskHandler } from './ScheduledTaskService';
export { prepareSchedule } from './startSchedule';
