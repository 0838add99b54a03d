/*
 * Decides from a task's status and file name which medium can be shown for it.
 */
import { assetTypeOfFile } from '../../../common/assets';
import type { MediaTaskItem } from '../../../common/tasks';

export interface TaskMedium {
  kind: 'image' | 'video' | 'audio';
  url: string;
}

/** The picture, film or sound that a task has made. */
export function mediumOfTask({ assetUrl, status }: MediaTaskItem): TaskMedium | undefined {
  if (!assetUrl || status !== 'completed') return undefined;
  // Query and hash are cut off for the test alone: "a.png?v=2" is judged as "a.png".
  const kind = assetTypeOfFile(assetUrl.split(/[?#]/, 1)[0]!);
  return kind === 'image' || kind === 'video' || kind === 'audio' ? { kind, url: assetUrl } : undefined;
}
