import type { Cast } from '../../series/castInShot';
import {
  collectCanvasEdges,
  followLinks,
  type GraphEdge,
  type GraphNode,
  type RawGraph,
  targetsOf,
} from '../canvasGraph';
import { readCastPictures } from './castPictures';
import { isAiNodeType, nodeHasResult } from './kinds';
import { findOutdated, hasTaken, isWritten, type MadeFrom, readGraph, sourcesIn } from './madeFrom';
import { nodeDisplayLabel } from './readNodes';

interface Inputs {
  /** The nodes whose media decide whether this one's can stay. */
  makers: GraphNode[];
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
  const inputs = new Map<string, Inputs>();
  const due: string[] = [];
  const uses: GraphEdge[] = [];
  for (const node of nodes) {
    const { id, type, data = {} } = node;
    const isMade = nodeHasResult(type, data);
    // What nobody has written cannot be made, and holds up nothing.
    const isDue = data.status === 'generating' || outdated.has(id) || (!isMade && isWritten(node, graph));
    if (isAiNodeType(type) && isDue) due.push(id);
    const seen = (type === 'aiImage' && castOf?.(id)) || [];
    const makers = sourcesIn(graph, node).makers;
    const all = [...makers.map((maker) => maker.node), ...seen.flatMap((one) => one.node ?? [])];
    inputs.set(id, { makers: all, coming: seen.flatMap(({ isComing, name }) => (isComing ? name : [])) });
    const old = (data.madeFrom ?? {}) as MadeFrom;
    const taken = isMade ? makers.filter((maker) => hasTaken(old, maker)) : [];
    uses.push(...taken.map((maker) => ({ source: maker.node.id, target: id })));
  }
  // What was made from these will be out of date.
  const unsettled = followLinks(due, targetsOf(uses));

  const waiting = new Map<string, string[]>();
  for (const node of nodes) {
    const names = findFirst(node, inputs, unsettled);
    if (names.length > 0) waiting.set(node.id, names);
  }
  return waiting;
}

/** Follows the links back to where nothing else is to be made before. */
function findFirst(
  node: GraphNode,
  inputs: ReadonlyMap<string, Inputs>,
  unsettled: ReadonlySet<string>,
): string[] {
  const before = ({ id }: GraphNode) => inputs.get(id)!.makers.filter((maker) => unsettled.has(maker.id));
  const { coming } = inputs.get(node.id)!;
  const direct = before(node);
  const names = new Set(coming);
  const passed = new Set(direct);
  for (const maker of passed) {
    const earlier = before(maker);
    for (const one of earlier) passed.add(one);
    if (earlier.length === 0) names.add(nameOf(maker));
  }
  // In a circle nothing comes first, and one has to begin.
  if (names.size === 0 && !passed.has(node)) for (const maker of direct) names.add(nameOf(maker));
  return [...names];
}

const nameOf = ({ id, data = {} }: GraphNode) => nodeDisplayLabel({ id, data });
