import type { GraphNode, RawGraph } from '../canvasGraph';
import { madeMediumOf } from '../nodes/kinds';
import { readGraph } from './MediaGraph';

/** In place of the job, in `madeBy`. */
const USER = 'user';

/** Whether a node shows what the user has brought himself. */
export const isOwnMedium = ({ data }: Pick<GraphNode, 'data'>) => data?.madeBy === USER;

const FRESH = { status: 'done', errorMessage: undefined, madeFrom: undefined, orderedFrom: undefined };
/** What a node knows of its medium, and no agent sees. */
const MEMORY = ['madeFrom', 'madeBy', 'orderedFrom'] as const;

/**
 * After an agent's edit: what the nodes take to which it has given a medium that no job has made for them, such as the
 * user's own footage. It is never out of date, and stays when all media are set back: made anew it is once the node is
 * emptied, or by its own button. A node that keeps its medium knows of it what it knew.
 */
export function findBrought(before: RawGraph, after: RawGraph): ReadonlyMap<string, Record<string, unknown>> {
  const old = readGraph(before);
  const found = new Map<string, Record<string, unknown>>();
  for (const { id, type, data = {} } of readGraph(after).nodes) {
    const url = madeMediumOf({ type, data });
    if (!url) continue;
    const was = old.nodeOf(id)?.data ?? {};
    if (madeMediumOf({ type, data: was }) !== url) {
      // A medium may also have moved here from another node.
      const { madeBy = USER, resultDuration } = old.makerOf(url)?.data ?? {};
      // The old length would cut it off.
      const isOld = data.resultDuration === was.resultDuration;
      found.set(id, { ...FRESH, madeBy, ...(isOld && { resultDuration }) });
      continue;
    }
    const forgotten = MEMORY.filter((field) => data[field] === undefined && was[field] !== undefined);
    const isSetBack = data.status === 'idle' && isOwnMedium({ data: was });
    const kept = [...forgotten, ...(isSetBack ? ['status'] : [])];
    if (kept.length > 0) found.set(id, Object.fromEntries(kept.map((field) => [field, was[field]])));
  }
  return found;
}
