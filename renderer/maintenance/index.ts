export { ScheduledTasksView } from './scheduledTasks/ScheduledTasksView';
