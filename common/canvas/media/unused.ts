import { isPlainObject, textOf } from '../../json';
import { groupBy } from '../../lists';
import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  followLinks,
  type GraphEdge,
  type GraphNode,
  indexById,
  type RawGraph,
  shotOfLink,
  targetsOf,
  targetsOfShots,
} from '../canvasGraph';
import { spokenWords, VOICE_TYPES } from '../nodes/followLines';
import { isAiNodeType } from '../nodes/kinds';

const NONE: ReadonlySet<string> = new Set();

/**
 * The nodes that were made for shots which are gone, and that nothing else uses. They stay on the canvas, because they
 * may be paid for; no film takes them, and nobody orders them unasked. One that is linked to a shot again is in use.
 */
export function findUnused(canvas: RawGraph): ReadonlySet<string> {
  const nodes = collectCanvasNodes(canvas.nodes);
  const marked = nodes.filter(({ data }) => textOf(data?.removedShot)).map(({ id }) => id);
  return marked.length === 0 ? NONE : findLoose(marked, nodes, collectCanvasEdges(canvas.edges));
}

/**
 * After shots were removed: the links without those that left their rows. A voice that hung on one and speaks for other
 * shots, too, hangs on the whole storyboard from then on.
 */
export function withoutRemovedRows<Edge>(edges: Edge[], before: RawGraph, after: RawGraph): Edge[] {
  const gone = findRemovedShots(collectCanvasNodes(before.nodes), collectCanvasNodes(after.nodes));
  if (gone.length === 0) return edges;
  const speaksOn = findSpeakers(before, after);
  return edges.flatMap((edge) => {
    const [link] = collectCanvasEdges([edge]);
    const isLoose = link && gone.some(({ board, id }) => board === link.source && id === shotOfLink(link));
    if (!isLoose) return [edge];
    return speaksOn(link.target) ? [{ ...edge, sourceHandle: 'source' }] : [];
  });
}

/** Answers for each voice whether it has said lines that are left, besides that of a single shot. */
function findSpeakers(before: RawGraph, after: RawGraph): (nodeId: string) => boolean {
  const voices = indexById(collectCanvasNodes(before.nodes).filter(({ type }) => VOICE_TYPES.includes(type)));
  const linesOf = ({ nodes }: RawGraph) =>
    collectCanvasNodes(nodes)
      .flatMap(collectStoryboardShots)
      .flatMap(({ dialogue }) => dialogue.trim() || []);
  const [were, are] = [new Set(linesOf(before)), linesOf(after)];
  return (nodeId) => {
    const voice = voices.get(nodeId);
    const words = voice ? spokenWords(voice)[1].trim() : '';
    // "Oh yes." is one line, though another says "yes."
    return !were.has(words) && are.some((line) => words.includes(line));
  };
}

/** After shots were removed: what the nodes take that were made for them alone, by node. */
export function markUnused(before: RawGraph, after: RawGraph): ReadonlyMap<string, { removedShot: string }> {
  const nodes = collectCanvasNodes(after.nodes);
  const gone = findRemovedShots(collectCanvasNodes(before.nodes), nodes);
  if (gone.length === 0) return new Map();
  const links = collectCanvasEdges(before.edges);
  const made = new Set(nodes.filter(({ type }) => isAiNodeType(type)).map(({ id }) => id));
  const marks = new Map<string, { removedShot: string }>();
  const mark = (ids: Iterable<string>, removedShot: string) => {
    for (const id of ids) if (made.has(id) && !marks.has(id)) marks.set(id, { removedShot });
  };
  const voices = findLooseVoices(nodes, links);
  const targets = targetsOf(links);
  const targetsOfShot = targetsOfShots(links);
  const speaksOn = findSpeakers(before, after);
  for (const { board, id, line } of gone) {
    const own = targetsOfShot(board, id).filter((target) => !speaksOn(target));
    mark(followLinks([...own, ...(voices.get(line) ?? [])], targets), id);
  }
  // So was the picture of somebody who was seen in these shots alone.
  const uses = targetsOf(links.filter(({ target }) => made.has(target)));
  for (let size = -1; size !== marks.size; ) {
    size = marks.size;
    for (const [id, users] of uses) {
      if (users.every((user) => marks.has(user))) mark([id], marks.get(users[0]!)!.removedShot);
    }
  }
  const loose = findLoose([...marks.keys()], nodes, collectCanvasEdges(after.edges));
  return new Map([...marks].filter(([id]) => loose.has(id)));
}

/** After shots were removed: what their storyboards keep of it, by node. Not every shot has media that could tell. */
export function rememberRemoved(
  before: RawGraph,
  after: RawGraph,
): ReadonlyMap<string, { removedShots: string[] }> {
  const nodes = collectCanvasNodes(after.nodes);
  const gone = findRemovedShots(collectCanvasNodes(before.nodes), nodes);
  const byId = indexById(gone.length > 0 ? nodes : []);
  const boards = [...groupBy(gone, ({ board }) => board)];
  return new Map(
    boards.map(([board, shots]) => {
      const known = removedShotsOf(byId.get(board));
      return [board, { removedShots: [...new Set([...known, ...shots.map(({ id }) => id)])] }];
    }),
  );
}

function removedShotsOf({ data }: Pick<GraphNode, 'data'> = {}): string[] {
  const ids = Array.isArray(data?.removedShots) ? data.removedShots : [];
  return [...ids, data?.removedShot].flatMap((id) => textOf(id) || []);
}

/** The shots that were taken out of a film, and not put in again: an agent that misses them would bring them back. */
export function listRemovedShots(canvas: RawGraph): ReadonlySet<string> {
  const nodes = collectCanvasNodes(canvas.nodes);
  const unused = findUnused(canvas);
  const removed = nodes.filter(({ id, type }) => type === 'storyboard' || unused.has(id));
  const there = new Set(nodes.flatMap(collectStoryboardShots).map(({ id }) => id));
  return new Set(removed.flatMap(removedShotsOf).filter((id) => !there.has(id)));
}

function findRemovedShots(before: GraphNode[], after: GraphNode[]) {
  const now = indexById(after);
  return before.flatMap((board) => {
    const left = now.get(board.id)?.data?.shots;
    const shots = board.data?.shots;
    if (!Array.isArray(shots) || !Array.isArray(left) || shots === left) return [];
    const ids = new Set(left.map((shot) => (isPlainObject(shot) ? shot.id : undefined)));
    const gone = shots.filter((shot) => isPlainObject(shot) && !ids.has(shot.id));
    return collectStoryboardShots({ ...board, data: { shots: gone } }).map(({ id, dialogue }) => ({
      ...{ board: board.id, id, line: dialogue.trim() },
    }));
  });
}

/** The voices that no row leads to, by their words, as long as no shot speaks these. */
function findLooseVoices(nodes: GraphNode[], links: GraphEdge[]): Map<string, string[]> {
  const linked = new Set(links.filter((link) => shotOfLink(link) !== undefined).map(({ target }) => target));
  const spoken = new Set(nodes.flatMap(collectStoryboardShots).map(({ dialogue }) => dialogue.trim()));
  const voices = new Map<string, string[]>();
  for (const node of nodes) {
    const line = VOICE_TYPES.includes(node.type) && !linked.has(node.id) ? spokenWords(node)[1].trim() : '';
    if (line && !spoken.has(line)) voices.set(line, [...(voices.get(line) ?? []), node.id]);
  }
  return voices;
}

/** Those among the marked nodes that no shot leads to, and that no other medium is made from. */
function findLoose(marked: string[], nodes: GraphNode[], edges: GraphEdge[]): ReadonlySet<string> {
  const rowKey = (board: string, shot = '') => JSON.stringify([board, shot]);
  const shots = new Map(
    nodes.flatMap((board) =>
      collectStoryboardShots(board).map((shot) => [rowKey(board.id, shot.id), shot] as const),
    ),
  );
  const byId = indexById(nodes);
  const first = edges.filter((edge) => {
    const shot = shots.get(rowKey(edge.source, shotOfLink(edge)));
    const { type, data } = byId.get(edge.target) ?? {};
    // A voice still hangs on the row of its shot when that says nothing any more.
    const isSilent = VOICE_TYPES.includes(type) && data?.removedShot === shot?.id && !shot?.dialogue.trim();
    return shot && !isSilent;
  });
  const ofShots = followLinks(
    first.map(({ target }) => target),
    targetsOf(edges),
  );
  const loose = new Set(marked.filter((id) => !ofShots.has(id)));
  const made = new Set(nodes.filter(({ type }) => isAiNodeType(type)).map(({ id }) => id));
  const uses = edges.filter(({ source, target }) => loose.has(source) && made.has(target));
  for (let size = -1; size !== loose.size; ) {
    size = loose.size;
    for (const { source, target } of uses) if (!loose.has(target)) loose.delete(source);
  }
  return loose;
}
