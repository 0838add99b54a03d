export { registerScheduledTaskHandlers } from './registerScheduledTaskHandlers';
export { findNewFailure, type ScheduledTaskHandler } from './ScheduledTaskService';
export { prepareSchedule } from './startSchedule';
