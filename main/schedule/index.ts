export { registerScheduledTaskHandlers } from './registerScheduledTaskHandlers';
export type { ScheduledTaskHandler, ScheduledWork } from './ScheduledTaskService';
export { prepareSchedule } from './startSchedule';
