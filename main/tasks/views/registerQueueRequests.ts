import { answer, registerIpcHandler } from '../../requests';
import { resumeForNode, taskQueueService } from '../queue';

/** The channels of one kind of task; those of every kind ask and answer alike. */
interface QueueChannels {
  getQueue?: string;
  cancel: string;
  deleteTask: string;
  resumePoll?: string;
}

/**
 * Answers what windows ask about the tasks of one kind, and do with them. `list` gives them all, as `followQueue`
 * keeps them; a window may ask for those of one project.
 */
export function registerQueueRequests(
  channels: QueueChannels,
  list?: () => readonly { projectId?: string }[],
): void {
  const { getQueue, cancel, deleteTask, resumePoll } = channels;
  if (getQueue && list) {
    const listTasks = (ask: unknown) => {
      const { projectId } = (ask ?? {}) as { projectId?: string };
      const tasks = list().filter((task) => !projectId || task.projectId === projectId);
      return { success: true, tasks };
    };
    registerIpcHandler(getQueue, answer('Failed to list the tasks', listTasks));
  }
  const registerForTask = (channel: string, fallback: string, work: (taskId: string) => unknown) =>
    registerIpcHandler(
      channel,
      answer(fallback, (ask) => work((ask as { taskId: string }).taskId)),
    );
  registerForTask(cancel, 'Failed to cancel the task', async (taskId) => ({
    success: await taskQueueService.cancel(taskId),
  }));
  registerForTask(deleteTask, 'Failed to delete the task', (taskId) => ({
    success: taskQueueService.deleteTask(taskId),
  }));
  if (resumePoll) {
    registerForTask(resumePoll, 'Failed to resume the task', resumeForNode);
  }
}
