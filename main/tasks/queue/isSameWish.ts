import { isSame } from '../../../common/json';
import type { BackgroundTask } from '../../../common/tasks';

type TaskArgs = BackgroundTask['args'];

/**
 * What a task is called, where it was ordered, and what helps it out makes nothing different. Earlier versions named no
 * episode.
 */
const SAME_WISH = [
  'label',
  'source',
  'episodeId',
  'retryOf',
  'modelOf',
  'promptWithoutPictures',
  'orderedFrom',
  'orderedWith',
];

/** Whether two orders ask for the same. `ignored` names arguments that are new each time. */
export function isSameWish(one: TaskArgs, other: TaskArgs, ignored: readonly string[] = []): boolean {
  // Earlier versions did not look at the files.
  const left = [...SAME_WISH, ...ignored, ...(one.mediaVersions ? [] : ['mediaVersions'])];
  const wishOf = (wish: TaskArgs) =>
    Object.fromEntries(Object.entries(wish).filter(([name]) => !left.includes(name)));
  return isSame(wishOf(one), wishOf(other));
}
