import type { StageThreadEntry } from '../../../bridge';
import { groupBy } from '../../../common/lists';
import { deriveThreadTitle, threadProjectKey } from './threadTitles';

export type ThreadRow =
  { key: string; project: string; count: number } | { key: string; thread: StageThreadEntry };

interface Order {
  search: string;
  sort: 'date' | 'count';
  /** What the list calls a project. */
  nameOf?: (project: string) => string;
}

/** The threads that the search finds, by project. Projects follow the order of their first threads. */
export function groupThreadsByProject(
  threads: readonly StageThreadEntry[],
  { search, sort, nameOf = (project) => project }: Order,
): Map<string, StageThreadEntry[]> {
  const wanted = search.toLowerCase();
  const isFound = (thread: StageThreadEntry) =>
    [
      thread.title,
      deriveThreadTitle(thread),
      thread.id,
      thread.resourceId,
      thread.stageLabel,
      nameOf(threadProjectKey(thread.resourceId)),
    ].some((text) => text?.toLowerCase().includes(wanted));
  const found = sorted(wanted ? threads.filter(isFound) : threads, sort);
  return groupBy(found, ({ resourceId }) => threadProjectKey(resourceId));
}

function sorted(threads: readonly StageThreadEntry[], by: Order['sort']): StageThreadEntry[] {
  if (by === 'count') return [...threads].sort((one, other) => other.messageCount - one.messageCount);
  // Each date is read once: a comparison that did so would take a second for 20,000 threads.
  const times = new Map(threads.map((thread) => [thread, Date.parse(thread.updatedAt) || 0]));
  return [...threads].sort((one, other) => times.get(other)! - times.get(one)!);
}

/** A row for each project, followed by those of its threads. */
export function toThreadRows(groups: ReadonlyMap<string, readonly StageThreadEntry[]>): ThreadRow[] {
  return [...groups].flatMap(([project, threads]) => [
    { key: `project ${project}`, project, count: threads.length },
    ...threads.map((thread) => ({ key: thread.id, thread })),
  ]);
}
