import { isPlainObject, textOf } from '../../json';
import { followLinks, type GraphEdge, type GraphNode, targetsOf } from '../canvasGraph';
import { isSetBack, nodeHasResult } from '../nodes/kinds';
import type { OrderOfMaking } from '../nodes/orderOfMaking';
import { addressOf, hasChanged, hasTaken, type MadeFrom, type Maker, type Sources } from './madeFrom';

/**
 * By the job that has made a medium: the addresses that it was made from, and that hold other files since, as a picture does
 * that was retouched under its own name.
 */
export type RetouchedMedia = Readonly<Record<string, readonly string[]>>;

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
  retouched: RetouchedMedia = {},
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
    const now = from && withoutMakers(from, closers);
    const others = retouched[textOf(data.madeBy) ?? ''] ?? [];
    if (!isUnwanted && now && (hasChanged(type, old, now) || shares(old, now, others))) changed.push(id);
    // What was linked later has no part in it.
    const taken = makers.filter((maker) => hasTaken(old, maker));
    uses.push(...taken.map((maker) => ({ source: maker.node.id, target: id })));
  }
  return { changed: new Set(changed), all: followLinks(changed, targetsOf(uses)) };
}

/** Whether a medium was made from one of these, and would be again. */
function shares({ pictures: before = [] }: MadeFrom, { pictures = [] }: MadeFrom, urls: readonly string[]) {
  const isIn = (list: readonly string[], url: string) => list.some((picture) => addressOf(picture) === url);
  return urls.some((url) => isIn(before, url) && isIn(pictures, url));
}

function withoutMakers(from: MadeFrom, makers: readonly Maker[]): MadeFrom {
  if (makers.length === 0) return from;
  const names = new Set(makers.flatMap(({ url, node }) => [url, `#${node.id}`]));
  return { ...from, pictures: from.pictures?.filter((picture) => !names.has(addressOf(picture))) };
}
