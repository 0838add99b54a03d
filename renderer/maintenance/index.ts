export { DataStorageView } from './DataStorageView';
export { ScheduledTasksView } from './scheduledTasks/ScheduledTasksView';
export { MediaTasksView } from './tasks/MediaTasksView';
