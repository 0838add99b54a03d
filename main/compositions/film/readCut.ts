/*
 * Takes the length and frame of a cut from the `data-` attributes of its page's root element;
 * `readCut` fetches the page, `cutOf` also serves callers that already hold its text.
 */
import { isUntouchedComposition } from '../../../common/compositions';
import type { Place } from '../../../common/project';
import { findRoot, readElements } from '../../../platform/compositor';
import { readTextIfThere } from '../../../platform/files';
import { fileOf } from '../../projects';
import { COMPOSITION_FILE } from '../workspace/WorkspaceSnapshot';

interface Cut {
  seconds: number;
  width: number;
  height: number;
}

/** How long the cut of a place is, and its frame; nothing while there is none. */
export async function readCut(place: Place): Promise<Cut | undefined> {
  const page = await readTextIfThere(fileOf(place, COMPOSITION_FILE).absolutePath).catch(() => undefined);
  return page && !isUntouchedComposition(page) ? cutOf(page) : undefined;
}

export function cutOf(page: string): Cut | undefined {
  const { attributes } = findRoot(readElements(page)) ?? {};
  const [seconds, width, height] = ['duration', 'width', 'height'].map((name) =>
    Number(attributes?.[`data-${name}`]),
  );
  // All three or nothing: a missing attribute becomes NaN and an empty one 0, both falsy, so a
  // page with duration 12 but no width yields undefined.
  return seconds && width && height ? { seconds, width, height } : undefined;
}
