import { create } from 'zustand';
import type { VudeziReport } from '../../../common/breakdown';
import { episodeOf, type Place } from '../../../common/project';
import { isActiveTask, type MediaTaskItem } from '../../../common/tasks';
import { t } from '../../language';
import { useVideoVudeziToolStore } from '../breakdown/useVideoVudeziToolStore';

interface MediaTasks {
  /** The queue as last reported, newest first. */
  tasks: MediaTaskItem[];
  /** Every task this window has seen, newest first: the queue forgets, the history does not. */
  historyTasks: MediaTaskItem[];
  allTasks(): MediaTaskItem[];
  recentTasks(count?: number): MediaTaskItem[];
  setTasks(tasks: MediaTaskItem[]): void;
  mergeHistory(tasks: MediaTaskItem[]): void;
  removeHistoryTask(taskId: string): void;
  /** This and the next three throw why nothing has changed. */
  cancelTask(taskId: string): Promise<void>;
  /** Deletes the record, not the files it made. */
  deleteTask(taskId: string): Promise<void>;
  /** The new task arrives with the queue's next event. */
  retryTask(task: Pick<MediaTaskItem, 'id'>): Promise<void>;
  resumePoll(taskId: string): Promise<void>;
  fetchVudeziReport(taskId: string): Promise<VudeziReport>;
  /** All projects' tasks, or those of one. */
  loadQueue(projectId?: string): Promise<void>;
  subscribe(): () => void;
}

/** Whether a task has made something for just this place. */
export function isTaskOf(place: Place | undefined, { projectId, request }: MediaTaskItem): boolean {
  if (!place || place.projectId !== projectId) return false;
  return (request.episodeId || undefined) === episodeOf(place);
}

/**
 * Why none of the tasks goes on that have not ended, such as a locked account or a gateway's limit: these have an error
 * only while they wait for that.
 */
export function reasonOfWait(tasks: readonly MediaTaskItem[]): string | undefined {
  const underWay = tasks.filter(isActiveTask);
  const isAtWork = underWay.some(({ status, error }) => status === 'generating' && !error);
  return isAtWork ? undefined : underWay.find(({ error }) => error)?.error;
}

export function sortTasksNewestFirst(tasks: readonly MediaTaskItem[]): MediaTaskItem[] {
  return [...tasks].sort((a, b) => b.createdAt - a.createdAt);
}

/** One entry an id; the newer list's entry wins. */
function mergeTasks(older: readonly MediaTaskItem[], newer: readonly MediaTaskItem[]): MediaTaskItem[] {
  const byId = new Map([...older, ...newer].map((task) => [task.id, task]));
  return sortTasksNewestFirst([...byId.values()]);
}

/** The generation tasks of the background queue, as this window sees them. */
export const useMediaTaskStore = create<MediaTasks>()((set, get) => {
  /** Those of all projects, or of one. */
  function takeQueue(tasks: MediaTaskItem[], projectId?: string): void {
    const listed = new Set(tasks.map(({ id }) => id));
    // What has ended stays in the history when the queue forgets it. What has not was taken back, and never goes on.
    const isTakenBack = (task: MediaTaskItem) =>
      !listed.has(task.id) && isActiveTask(task) && (projectId === undefined || task.projectId === projectId);
    set(({ historyTasks }) => ({ historyTasks: historyTasks.filter((task) => !isTakenBack(task)) }));
    get().setTasks(tasks);
    get().mergeHistory(tasks);
  }

  return {
    tasks: [],
    historyTasks: [],
    allTasks: () => mergeTasks(get().historyTasks, get().tasks),
    recentTasks: (count = 10) => get().allTasks().slice(0, count),
    setTasks: (tasks) => set({ tasks: sortTasksNewestFirst(tasks) }),
    mergeHistory: (tasks) => set(({ historyTasks }) => ({ historyTasks: mergeTasks(historyTasks, tasks) })),
    removeHistoryTask: (taskId) =>
      set(({ historyTasks }) => ({ historyTasks: historyTasks.filter(({ id }) => id !== taskId) })),

    async cancelTask(taskId) {
      raiseRefusal(await appBridge.mediaTask.cancel({ taskId }));
    },
    async deleteTask(taskId) {
      raiseRefusal(await appBridge.mediaTask.deleteTask({ taskId }));
    },
    async retryTask({ id }) {
      raiseRefusal(await appBridge.mediaTask.retry({ taskId: id }));
    },
    async resumePoll(taskId) {
      raiseRefusal(await appBridge.mediaTask.resumePoll({ taskId }));
    },
    async fetchVudeziReport(taskId) {
      const report = await useVideoVudeziToolStore.getState().getVudeziReport({ taskId });
      if (!report.reportMarkdown.trim()) throw new Error(t('vudezi.notReady'));
      return report;
    },

    async loadQueue(projectId) {
      const answer = await appBridge.mediaTask.getQueue(projectId ? { projectId } : undefined);
      if (answer.success) takeQueue(answer.tasks, projectId);
    },
    subscribe: () => appBridge.mediaTask.onQueueUpdated(({ tasks }) => takeQueue(tasks)),
  };
});

function raiseRefusal(answer: { success: boolean; error?: string }): void {
  if (!answer.success) throw new Error(answer.error || t('common.error'));
}
