import { useEffect } from 'react';
import type { ScheduledTask } from '../../../common/schedule';
import { useScheduledTaskStore } from './useScheduledTaskStore';

const QUEUED_MS = 2000;

/** Loads the runs of the tasks that a view shows, and follows those that wait: nobody tells when their turn has come. */
export function useTaskRuns(tasks: readonly ScheduledTask[]): void {
  const { loadRuns } = useScheduledTaskStore.getState();
  const queued = useScheduledTaskStore(
    ({ activeRunsByTaskId: active }) => tasks.find(({ id }) => active[id]?.status === 'queued')?.id,
  );
  useEffect(() => {
    for (const { id } of tasks) void loadRuns(id);
  }, [tasks, loadRuns]);
  useEffect(() => {
    if (!queued) return;
    const timer = setInterval(() => void loadRuns(queued), QUEUED_MS);
    return () => clearInterval(timer);
  }, [queued, loadRuns]);
}
