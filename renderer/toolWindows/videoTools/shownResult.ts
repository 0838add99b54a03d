import type { VideoQueueItem } from '../../../common/tasks';

/** A film, or why there is none. */
export interface ShownResult {
  url?: string;
  /** Nothing for a film that was joined from parts. */
  task?: VideoQueueItem;
  /** The user asked for it; else it is the newest. */
  isChosen: boolean;
}

/**
 * What a tool window shows as its result: what the user chose last, a part or an entry of the history, else the newest
 * film, joined or single. Nothing while there is none, or none since the user went back to the form.
 */
export function shownResult({
  tasks,
  merged,
  chosenId,
  leftAt = 0,
}: {
  tasks: readonly VideoQueueItem[];
  merged?: { url: string; at: number };
  chosenId?: string;
  leftAt?: number;
}): ShownResult | undefined {
  const chosen = tasks.find(({ id }) => id === chosenId);
  if (chosen) return { url: chosen.assetUrl, task: chosen, isChosen: true };
  const [newest] = tasks
    .flatMap((task) =>
      task.status === 'completed' && task.assetUrl ? [{ url: task.assetUrl, task, at: task.updatedAt }] : [],
    )
    .toSorted((a, b) => b.at - a.at);
  const result = merged && merged.at >= (newest?.at ?? 0) ? { ...merged, task: undefined } : newest;
  return result && result.at > leftAt ? { url: result.url, task: result.task, isChosen: false } : undefined;
}
