import type { Cast } from '../../series/castInShot';
import { collectCanvasEdges, followLinks, type GraphNode, type RawGraph, targetsOf } from '../canvasGraph';
import { isAiNodeType, isSetBack, nodeHasResult } from '../nodes/kinds';
import { orderOfMaking } from '../nodes/orderOfMaking';
import { nodeDisplayLabel } from '../nodes/readNodes';
import { readCastPictures } from './castPictures';
import { findOutdated, hasTaken, isWritten, type MadeFrom, readGraph, sourcesIn } from './madeFrom';
import { findUnused } from './unused';

interface Inputs {
  /** The nodes whose media decide whether this one's can stay. */
  makers: GraphNode[];
  /** Those of them whose older media it was made from. */
  taken: GraphNode[];
  /** People and places of the series whose pictures are being made. */
  coming: string[];
}

/**
 * The nodes that would be made from what is still to be made, or made again, each with the names of what comes first:
 * ordered now, they would be paid for, be out of date, and be paid for again.
 */
export function findWaiting(canvas: RawGraph, cast?: Cast): ReadonlyMap<string, readonly string[]> {
  const graph = readGraph(canvas);
  const nodes = [...graph.byId.values()];
  const castOf = cast && readCastPictures({ nodes, edges: collectCanvasEdges(canvas.edges) }, cast);
  const outdated = findOutdated(canvas);
  const unused = findUnused(canvas);
  const inputs = new Map<string, Inputs>();
  const due: string[] = [];
  for (const node of nodes) {
    const { id, type, data = {} } = node;
    const isMade = nodeHasResult(type, data);
    // What nobody has written cannot be made, and what no film uses is not made unasked: neither holds up anything.
    const isToMake = outdated.has(id) || isSetBack(node) || (!isMade && isWritten(node, graph));
    const isDue = data.status === 'generating' || (isToMake && !unused.has(id));
    if (isAiNodeType(type) && isDue) due.push(id);
    const seen = (type === 'aiImage' && castOf?.(id)) || [];
    const makers = sourcesIn(graph, node).makers;
    const all = [...makers.map((maker) => maker.node), ...seen.flatMap((one) => one.node ?? [])];
    const old = (data.madeFrom ?? {}) as MadeFrom;
    const taken = isMade ? makers.filter((maker) => hasTaken(old, maker)) : [];
    inputs.set(id, {
      makers: all,
      taken: taken.map((maker) => maker.node),
      coming: seen.flatMap(({ isComing, name }) => (isComing ? name : [])),
    });
  }
  const { ids, closing } = orderOfMaking(inputs.keys(), (id) => inputs.get(id)!.makers.map((one) => one.id));
  for (const [id, closers] of closing) {
    const { makers, taken, coming } = inputs.get(id)!;
    const others = (all: GraphNode[]) => all.filter((maker) => !closers.has(maker.id));
    inputs.set(id, { makers: others(makers), taken: others(taken), coming });
  }
  const uses = [...inputs].flatMap(([target, { taken }]) =>
    taken.map(({ id: source }) => ({ source, target })),
  );
  // What was made from these will be out of date.
  const unsettled = followLinks(due, targetsOf(uses));

  const waiting = new Map<string, readonly string[]>();
  for (const id of ids) {
    const { makers, coming } = inputs.get(id)!;
    const first = makers.filter((maker) => unsettled.has(maker.id));
    // Where these wait themselves, what they wait for comes first.
    const names = new Set([...coming, ...first.flatMap((maker) => waiting.get(maker.id) ?? nameOf(maker))]);
    if (names.size > 0) waiting.set(id, [...names]);
  }
  return waiting;
}

const nameOf = ({ id, data = {} }: GraphNode) => nodeDisplayLabel({ id, data });
