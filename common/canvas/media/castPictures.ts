import { textOf } from '../../json';
import { groupBy } from '../../lists';
import { completeLocation, type SeriesLocation } from '../../series/cast';
import { type Cast, castInLabels, findCastInShots, type SeenInShot } from '../../series/castInShot';
import { collectStoryboardShots, type GraphNode, indexById, shotOfLink } from '../canvasGraph';
import { pictureOf } from '../nodes/inputs';

export interface LinkedNodes {
  nodes: readonly GraphNode[];
  edges: readonly { source: string; target: string; sourceHandle?: string | null }[];
}

export interface CastPicture extends SeenInShot {
  /** Shows somebody of whom the series has no picture. */
  node?: GraphNode;
  /** Of a place: the addresses and nodes of all its pictures, whatever the light. */
  pictures?: ReadonlySet<string>;
}

/** Whether a node is made for a shot. The pictures among them take the cast of a series along. */
export function isOfShot({ edges }: Pick<LinkedNodes, 'edges'>, nodeId: string): boolean {
  return edges.some((edge) => edge.target === nodeId && shotOfLink(edge) !== undefined);
}

type SeenInShots = ReturnType<typeof findCastInShots>;
/** Hundreds of pictures are ordered at once, each from the same shots. */
const boardsOf = new WeakMap<Cast, WeakMap<GraphNode, SeenInShots>>();

/** Answers for each picture of a canvas whom, and which place, it should show as all others do. */
export function readCastPictures(
  { nodes, edges }: LinkedNodes,
  cast: Cast,
): (nodeId: string) => CastPicture[] {
  const rows = groupBy(
    edges.filter((edge) => shotOfLink(edge) !== undefined),
    ({ target }) => target,
  );
  const boards = boardsOf.get(cast) ?? new WeakMap<GraphNode, SeenInShots>();
  boardsOf.set(cast, boards);
  const found = new Map<string, SeenInShots | undefined>();
  const seenOn = (boardId: string) => {
    if (found.has(boardId)) return found.get(boardId);
    const board = nodes.find(({ id }) => id === boardId);
    const seen = board && (boards.get(board) ?? findCastInShots(collectStoryboardShots(board), cast));
    if (board && seen) boards.set(board, seen);
    found.set(boardId, seen);
    return seen;
  };
  let portraits: Map<string, GraphNode[]> | undefined;
  const portraitsOf = (id: string) => {
    portraits ??= findPortraits(
      nodes.filter((node) => !rows.has(node.id)),
      cast,
    );
    return portraits.get(id) ?? [];
  };
  const places = indexById(cast.locations.map(completeLocation));
  const picturesOf = ({ id, name, timeVariants }: SeriesLocation) =>
    new Set([
      ...timeVariants.flatMap(({ anchorImageUrl }) => anchorImageUrl || []),
      ...portraitsOf(id).flatMap((node) => (showsPlace(node, name) ? node.id : [])),
    ]);
  return (nodeId) => {
    const seen = (rows.get(nodeId) ?? []).flatMap((row) => seenOn(row.source)?.get(shotOfLink(row)!) ?? []);
    return [...indexById(seen).values()].map((member) => {
      const [node] = member.pictureUrl || member.isComing ? [] : portraitsOf(member.id);
      const place = places.get(member.id);
      return {
        ...member,
        ...(node && { pictureUrl: pictureOf(node)?.trim() || undefined, node }),
        ...(place && { pictures: picturesOf(place) }),
      };
    });
  };
}

/** "The inn (night)" shows the inn, and "The innkeeper" does not. */
function showsPlace({ data }: GraphNode, name: string): boolean {
  const label = textOf(data?.label)?.toLowerCase() ?? '';
  const [short = ''] = name.toLowerCase().split(/[(（]/);
  const at = label.indexOf(short.trim());
  return at >= 0 && !/^\p{L}/u.test(label.slice(at + short.trim().length));
}

/** The pictures that are named after each member of the cast. */
function findPortraits(nodes: readonly GraphNode[], cast: Cast): Map<string, GraphNode[]> {
  const castIn = castInLabels(cast);
  const named = nodes.flatMap((node) => {
    const label = pictureOf(node) === undefined ? undefined : textOf(node.data?.label);
    return label ? castIn(label).map((id) => ({ id, node })) : [];
  });
  const byId = groupBy(named, ({ id }) => id);
  return new Map([...byId].map(([id, all]) => [id, all.map(({ node }) => node)]));
}
