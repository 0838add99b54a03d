import { useMediaTaskStore } from '../../stores';

/** Deletes the record of a task, not what it has made. Throws why it stays. */
export async function removeTask(taskId: string): Promise<void> {
  const { deleteTask, loadQueue, removeHistoryTask } = useMediaTaskStore.getState();
  await deleteTask(taskId);
  // The queue is silent about the end of its last task.
  await loadQueue();
  removeHistoryTask(taskId);
}
