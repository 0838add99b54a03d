import { isPlainObject } from '../json';
import { groupBy } from '../lists';
import { isCutaway, normalizeStoryboardShot, type StoryboardShot } from '../storyboard';

/** The parts of a node that graph rules read. */
export interface GraphNode {
  id: string;
  type?: string;
  data?: Record<string, unknown>;
}

export interface GraphEdge {
  source: string;
  target: string;
  sourceHandle?: string;
}

/** The lists of a canvas as they were stored: nothing is known yet about what they hold. */
export interface RawGraph {
  nodes: unknown;
  edges?: unknown;
}

/** Lists of thousands that one rule hands to the next are read once. Nobody changes them in place. */
const collected = new WeakSet<readonly unknown[]>();
function keep<Item>(list: Item[]): Item[] {
  collected.add(list);
  return list;
}

export function collectCanvasNodes(nodes: unknown): GraphNode[] {
  if (!Array.isArray(nodes)) return [];
  if (collected.has(nodes)) return nodes;
  return keep(
    nodes.filter(isPlainObject).flatMap(({ id, type, data }) => {
      if (typeof id !== 'string' || id === '') return [];
      return [{ id, ...(typeof type === 'string' && { type }), ...(isPlainObject(data) && { data }) }];
    }),
  );
}

export function collectCanvasEdges(edges: unknown): GraphEdge[] {
  if (!Array.isArray(edges)) return [];
  if (collected.has(edges)) return edges;
  return keep(
    edges.filter(isPlainObject).flatMap(({ source, target, sourceHandle }) => {
      if (typeof source !== 'string' || typeof target !== 'string') return [];
      return [{ source, target, ...(typeof sourceHandle === 'string' && { sourceHandle }) }];
    }),
  );
}

export function indexById<Item extends { id: string }>(items: readonly Item[]): Map<string, Item> {
  return new Map(items.map((item) => [item.id, item]));
}

/** Where links lead to from each node. */
export function targetsOf(
  edges: readonly Pick<GraphEdge, 'source' | 'target'>[],
): ReadonlyMap<string, readonly string[]> {
  const targets = new Map<string, string[]>();
  for (const { source, target } of edges) {
    const known = targets.get(source);
    if (known) known.push(target);
    else targets.set(source, [target]);
  }
  return targets;
}

/** These nodes, and all that links lead on to. */
export function followLinks(
  starts: readonly string[],
  targets: ReturnType<typeof targetsOf>,
): ReadonlySet<string> {
  const reached = new Set(starts);
  // The set grows while it is gone through.
  for (const id of reached) for (const next of targets.get(id) ?? []) reached.add(next);
  return reached;
}

/**
 * All that belongs to the film of a canvas: what its shots lead to, from node to node, and what that is made from. A
 * picture that was only made like that of a shot, as a cover is, belongs to none.
 */
export function nodesOfFilm(canvas: RawGraph): ReadonlySet<string> {
  const edges = collectCanvasEdges(canvas.edges);
  const types = new Map(collectCanvasNodes(canvas.nodes).map(({ id, type }) => [id, type]));
  const first = edges.flatMap(({ source, target }) => (types.get(source) === 'storyboard' ? [target] : []));
  const made = followLinks(first, targetsOf(edges));
  return followLinks(
    [...first, ...[...made].filter((id) => types.get(id) !== 'aiImage')],
    targetsOf(edges.map(({ source, target }) => ({ source: target, target: source }))),
  );
}

interface RowLink {
  source: string;
  target: string;
  sourceHandle?: string | null;
}

/** The shot whose row a link leaves; nothing for a link that leaves a whole node. */
export function shotOfLink({ sourceHandle }: Pick<RowLink, 'sourceHandle'>): string | undefined {
  return sourceHandle?.startsWith('shot-') ? sourceHandle.slice('shot-'.length) : undefined;
}

/** Answers where links lead to from the row of each shot. */
export function targetsOfShots(
  edges: readonly RowLink[],
): (storyboardId: string, shotId: string) => readonly string[] {
  const keyOf = (storyboardId: string, shotId?: string) => JSON.stringify([storyboardId, shotId]);
  const rows = groupBy(
    edges.filter((edge) => shotOfLink(edge) !== undefined),
    (edge) => keyOf(edge.source, shotOfLink(edge)),
  );
  return (storyboardId, shotId) => (rows.get(keyOf(storyboardId, shotId)) ?? []).map(({ target }) => target);
}

/**
 * Answers what belongs to each shot: what its row leads to, and all that follows from there. It ends at what the row of
 * another shot leads to, though the picture of one may lead to that of the next.
 */
export function nodesOfShots(
  edges: readonly RowLink[],
): (storyboardId: string, shotId: string) => ReadonlySet<string> {
  const first = new Set(edges.flatMap((edge) => (shotOfLink(edge) === undefined ? [] : edge.target)));
  const targets = targetsOf(edges.filter(({ target }) => !first.has(target)));
  const targetsOfShot = targetsOfShots(edges);
  return (storyboardId, shotId) => followLinks(targetsOfShot(storyboardId, shotId), targets);
}

/** The shots of a storyboard node in normal form; entries without an id of their own are skipped. */
export function collectStoryboardShots(node: GraphNode): StoryboardShot[] {
  const shots = node.type === 'storyboard' ? node.data?.shots : undefined;
  if (!Array.isArray(shots)) return [];
  return shots.flatMap((shot, index) =>
    isPlainObject(shot) && typeof shot.id === 'string' && shot.id !== ''
      ? [normalizeStoryboardShot(shot, { nodeId: node.id, index })]
      : [],
  );
}

/** Whether a canvas holds a plan. What lies on one without shots, the user has wished for by itself. */
export function hasShots({ nodes }: Pick<RawGraph, 'nodes'>): boolean {
  return collectCanvasNodes(nodes).some((node) => collectStoryboardShots(node).length > 0);
}

/** Whether a shot's video must start from a picture. */
export function shotNeedsFirstFrame({ customFields, shotType }: StoryboardShot): boolean {
  const { needsFirstFrame, imagePrompt } = customFields;
  return (
    needsFirstFrame === true ||
    needsFirstFrame === 'true' ||
    (typeof imagePrompt === 'string' && imagePrompt.trim() !== '') ||
    isCutaway(shotType)
  );
}
