/*
 * Finds the media tasks that are queued or running, counts them by project, and compares two such
 * counts to tell which projects have changed.
 */
import { type BackgroundTask, isMediaQueueTaskType } from '../../../common/tasks';

/** Tool windows put these on their tasks in place of a project. */
const TOOL_PSEUDO_PROJECT_IDS = ['lip-sync-tool'];

export function mediaTaskProjectId(args: Record<string, unknown>): string | undefined {
  // Task arguments are untyped, so an id that is no string counts as none, and so does one of
  // blanks.
  const id = typeof args.projectId === 'string' ? args.projectId.trim() : '';
  return id && !TOOL_PSEUDO_PROJECT_IDS.includes(id) ? id : undefined;
}

export function isActiveMediaTask({ type, status }: BackgroundTask): boolean {
  return isMediaQueueTaskType(type) && (status === 'queued' || status === 'running');
}

/** Projects without one are missing. */
export function countActiveMediaTasksByProject(tasks: readonly BackgroundTask[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const task of tasks) {
    const projectId = isActiveMediaTask(task) ? mediaTaskProjectId(task.args) : undefined;
    if (projectId) counts.set(projectId, (counts.get(projectId) ?? 0) + 1);
  }
  return counts;
}

export function diffCountMaps(
  before: ReadonlyMap<string, number>,
  after: ReadonlyMap<string, number>,
): string[] {
  const ids = new Set([...before.keys(), ...after.keys()]);
  // A missing id counts as 0: {a: 1} against {a: 1, b: 2} gives ["b"], and a project whose last
  // task ended is listed too.
  return [...ids].filter((id) => (before.get(id) ?? 0) !== (after.get(id) ?? 0));
}
