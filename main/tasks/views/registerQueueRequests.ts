import type { AnswerOf, AskOf, Requests } from '../../../bridge';
import { answer, registerIpcHandler } from '../../requests';
import { resumeForNode, taskQueueService } from '../queue';

type TaskAnswer = AnswerOf<'mediaTask:cancel'>;

/** The channels that ask something of a single task, whatever its kind. */
type TaskChannel = {
  [C in keyof Requests]: Requests[C] extends Requests['mediaTask:cancel'] ? C : never;
}[keyof Requests];

type QueueChannel = Extract<keyof Requests, `${string}:getQueue`>;
type TasksOf<Queue extends QueueChannel> = Extract<AnswerOf<Queue>, { tasks: unknown }>['tasks'];

/** The channels of one kind of task; those of every kind ask and answer alike. */
interface QueueChannels<Queue> {
  getQueue?: Queue;
  cancel: TaskChannel;
  deleteTask: TaskChannel;
  resumePoll?: TaskChannel;
}

/**
 * Answers what windows ask about the tasks of one kind, and do with them. `list` gives them all, as `followQueue`
 * keeps them; a window may ask for those of one project.
 */
export function registerQueueRequests<Queue extends QueueChannel>(
  channels: QueueChannels<Queue>,
  list?: () => TasksOf<Queue>,
): void {
  const { getQueue, cancel, deleteTask, resumePoll } = channels;
  if (getQueue && list) {
    const listTasks = (ask: AskOf<Queue>) => {
      const tasks = list().filter((task) => !ask?.projectId || task.projectId === ask.projectId);
      return { success: true, tasks } as AnswerOf<Queue>;
    };
    registerIpcHandler(getQueue, answer('Failed to list the tasks', listTasks));
  }
  const registerForTask = (
    channel: TaskChannel,
    fallback: string,
    work: (taskId: string) => TaskAnswer | Promise<TaskAnswer>,
  ) =>
    registerIpcHandler(
      channel,
      answer(fallback, ({ taskId }) => work(taskId)),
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
