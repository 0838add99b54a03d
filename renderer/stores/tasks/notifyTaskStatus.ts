import { explainTaskError, type MediaTaskItem } from '../../../common/tasks';
import { t } from '../../language';
import { useSettingsStore } from '../settings/useSettingsStore';
import { showNotification } from '../showNotification';

/** Tells the user by desktop notices what becomes of the media tasks from now on. The answer ends it. */
export function notifyTaskStatus(): () => void {
  const start = Date.now();
  const told = new Set<string>();
  return appBridge.mediaTask.onQueueUpdated(({ tasks }) => {
    for (const task of tasks) {
      const key = `${task.id}:${task.status}`;
      if (task.updatedAt < start || told.has(key)) continue;
      // Also while the notices are off: who switches them on wants no old news.
      told.add(key);
      if (useSettingsStore.getState().settings?.notifications?.enabled) notify(task);
    }
  });
}

function notify({ id, queueType, status, label, error }: MediaTaskItem): void {
  if (status === 'generating') return;
  const event = { queued: 'Created', completed: 'Completed', failed: 'Failed' }[status];
  const title = t(`statusBar.notification${event}`);
  const hasReport = queueType === 'video-vudezi' && status === 'completed';
  showNotification(
    title,
    t(`statusBar.notification${event}Body`, { label, error: error ? explainTaskError(error, t) : title }),
    hasReport ? { reportOf: id } : {},
  );
}
