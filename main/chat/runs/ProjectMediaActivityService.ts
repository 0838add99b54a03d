import { type BackgroundTask, UNFINISHED } from '../../../common/tasks';
import type { TaskQueueService } from '../../tasks';
import { countActiveMediaTasksByProject, diffCountMaps, isActiveMediaTask } from './mediaActivity';

type TaskSource = Pick<TaskQueueService, 'subscribe' | 'getQueue'>;

/** How many pictures, sounds and films are in the making, for each project and in all. */
export class ProjectMediaActivityService {
  private projectCounts = new Map<string, number>();
  /** With the tasks of tool windows, which belong to no project. */
  private totalCount = 0;
  private readonly projectListeners = new Set<(projectIds: string[]) => void>();
  private readonly totalListeners = new Set<(count: number) => void>();

  /** Follows the queue. Answers the way to end it. */
  start(queue: TaskSource): () => void {
    const stop = queue.subscribe(() => this.applySnapshot(queue.getQueue({ status: UNFINISHED })));
    this.applySnapshot(queue.getQueue({ status: UNFINISHED }));
    return () => {
      stop();
      this.projectListeners.clear();
      this.totalListeners.clear();
      this.applySnapshot([]);
    };
  }

  getCount(projectId: string): number {
    return this.projectCounts.get(projectId) ?? 0;
  }

  getTotalCount(): number {
    return this.totalCount;
  }

  getActiveProjectIds(): string[] {
    return [...this.projectCounts.keys()];
  }

  /** Tells the projects whose count has changed. Answers the way to end it. */
  onProjectActivity(listener: (projectIds: string[]) => void): () => void {
    this.projectListeners.add(listener);
    return () => void this.projectListeners.delete(listener);
  }

  subscribeTotal(listener: (count: number) => void): () => void {
    this.totalListeners.add(listener);
    return () => void this.totalListeners.delete(listener);
  }

  private applySnapshot(tasks: readonly BackgroundTask[]): void {
    const counts = countActiveMediaTasksByProject(tasks);
    const changed = diffCountMaps(this.projectCounts, counts);
    const total = tasks.filter(isActiveMediaTask).length;
    const isNewTotal = total !== this.totalCount;
    this.projectCounts = counts;
    this.totalCount = total;
    if (changed.length > 0) tell(this.projectListeners, changed);
    if (isNewTotal) tell(this.totalListeners, total);
  }
}

function tell<Value>(listeners: Iterable<(value: Value) => void>, value: Value): void {
  for (const listener of [...listeners]) {
    try {
      listener(value);
    } catch (error) {
      console.error('[ProjectMediaActivityService] a listener failed:', error);
    }
  }
}

export const projectMediaActivityService = new ProjectMediaActivityService();
