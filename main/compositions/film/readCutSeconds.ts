/*
 * Reads a place's page for its root's duration alone, so a page without width or height still has
 * a length here, unlike in `readCut`.
 */
import { isUntouchedComposition } from '../../../common/compositions';
import type { Place } from '../../../common/project';
import { findRoot, readElements } from '../../../platform/compositor';
import { readTextIfThere } from '../../../platform/files';
import { fileOf } from '../../projects';
import { COMPOSITION_FILE } from '../workspace/WorkspaceSnapshot';

/** How long the cut of a place is; nothing while there is none. */
export async function readCutSeconds(place: Place): Promise<number | undefined> {
  const page = await readTextIfThere(fileOf(place, COMPOSITION_FILE).absolutePath).catch(() => undefined);
  if (!page || isUntouchedComposition(page)) return undefined;
  // NaN, from a missing or unreadable duration, and 0 both become undefined; "12.5" gives 12.5.
  return Number(findRoot(readElements(page))?.attributes['data-duration']) || undefined;
}
