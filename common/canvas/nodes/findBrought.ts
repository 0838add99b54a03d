import { textOf } from '../../json';
import type { RawGraph } from '../canvasGraph';
import { nodeResult } from './kinds';
import { readGraph } from './madeFrom';

/** In place of the job, in `madeBy`. */
const USER = 'user';
const FRESH = { status: 'done', errorMessage: undefined, madeFrom: undefined, orderedFrom: undefined };
/** Their results are texts. */
const WITHOUT_MEDIUM: readonly (string | undefined)[] = ['aiText', 'imageReversePrompt'];

/**
 * After an agent's edit: what the nodes take to which it has given a medium that no job has made for them, such as the
 * user's own footage. It is never out of date, and stays when all media are set back: made anew it is once the node is
 * emptied, or by its own button.
 */
export function findBrought(before: RawGraph, after: RawGraph): ReadonlyMap<string, Record<string, unknown>> {
  const old = readGraph(before);
  const found = new Map<string, Record<string, unknown>>();
  for (const { id, type, data = {} } of readGraph(after).byId.values()) {
    const url = WITHOUT_MEDIUM.includes(type) ? undefined : textOf(nodeResult(type, data))?.trim();
    if (!url) continue;
    const was = old.byId.get(id);
    const hadIt = textOf(nodeResult(type, was?.data ?? {}))?.trim() === url;
    if (!hadIt || data.madeBy !== was?.data?.madeBy) {
      // A medium may also have moved here from another node.
      const madeBy = old.makers.get(url)?.data?.madeBy ?? USER;
      found.set(id, { ...FRESH, madeBy });
    } else if (data.madeBy === USER && data.status === 'idle') {
      found.set(id, { status: was?.data?.status ?? 'done' });
    }
  }
  return found;
}
