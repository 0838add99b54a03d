import { isPlainObject } from '../../json';
import { followLinks, type GraphEdge, type GraphNode, targetsOf } from '../canvasGraph';
import { isSetBack, nodeHasResult } from '../nodes/kinds';
import type { OrderOfMaking } from '../nodes/orderOfMaking';
import { addressOf, hasChanged, hasTaken, type MadeFrom, type Maker, type Sources } from './madeFrom';

export interface Outdated {
  /** The media that are older than their own words or pictures, or that somebody has set back. */
  changed: ReadonlySet<string>;
  /** These, and all that was made from them. */
  all: ReadonlySet<string>;
}

/** Of media from before nodes kept what they were made from, nobody can tell: they count as up to date. */
export function findOutdated(
  nodes: readonly GraphNode[],
  sources: ReadonlyMap<string, Sources>,
  { closing }: OrderOfMaking,
): Outdated {
  const changed: string[] = [];
  const uses: GraphEdge[] = [];
  for (const node of nodes) {
    const { id, type, data = {} } = node;
    if (data.status === 'generating' || !nodeHasResult(type, data)) continue;
    const isUnwanted = isSetBack(node);
    if (isUnwanted) changed.push(id);
    const { from, makers = [] } = sources.get(id) ?? {};
    if (!isPlainObject(data.madeFrom)) continue;
    const closers = makers.filter((maker) => closing.get(id)?.has(maker.node.id));
    const old = withoutMakers(data.madeFrom, closers);
    if (!isUnwanted && from && hasChanged(type, old, withoutMakers(from, closers))) changed.push(id);
    // What was linked later has no part in it.
    const taken = makers.filter((maker) => hasTaken(old, maker));
    uses.push(...taken.map((maker) => ({ source: maker.node.id, target: id })));
  }
  return { changed: new Set(changed), all: followLinks(changed, targetsOf(uses)) };
}

function withoutMakers(from: MadeFrom, makers: readonly Maker[]): MadeFrom {
  if (makers.length === 0) return from;
  const names = new Set(makers.flatMap(({ url, node }) => [url, `#${node.id}`]));
  return { ...from, pictures: from.pictures?.filter((picture) => !names.has(addressOf(picture))) };
}
