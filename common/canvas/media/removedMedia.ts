import { groupBy } from '../../lists';
import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  type GraphNode,
  indexById,
  nodesOfShots,
  type RawGraph,
  shotOfLink,
} from '../canvasGraph';
import { isAiNodeType } from '../nodes/kinds';

const keyOf = (shotId: string, type: string) => `${shotId} ${type}`;

const removedMediaOf = ({ data }: Pick<GraphNode, 'data'>): string[] =>
  Array.isArray(data?.removedMedia) ? data.removedMedia : [];

/** After media were deleted whose shots are still there: what their storyboards keep of it, by node. */
export function rememberRemovedMedia(
  before: RawGraph,
  after: RawGraph,
): ReadonlyMap<string, { removedMedia: string[] }> {
  const left = indexById(collectCanvasNodes(after.nodes));
  const gone = collectCanvasNodes(before.nodes).filter(({ id, type }) => !left.has(id) && isAiNodeType(type));
  if (gone.length === 0) return new Map();
  const nodesOfShot = nodesOfShots(collectCanvasEdges(before.edges));
  const removed = [...left.values()].flatMap((board) =>
    collectStoryboardShots(board).flatMap((shot) => {
      const own = nodesOfShot(board.id, shot.id);
      return gone.flatMap(({ id, type = '' }) => (own.has(id) ? { board, key: keyOf(shot.id, type) } : []));
    }),
  );
  return new Map(
    [...groupBy(removed, ({ board }) => board)].map(([board, media]) => {
      const keys = [...removedMediaOf(board), ...media.map(({ key }) => key)];
      return [board.id, { removedMedia: [...new Set(keys)] }];
    }),
  );
}

/**
 * Answers whether a medium of a shot was taken off the canvas: an agent that misses it would bring it back. So it would a
 * film whose picture is gone, since no link leads there any more; where the shot still has one, its film is missed.
 */
export function readRemovedMedia({ nodes, edges }: RawGraph): (shotId: string, type: string) => boolean {
  const all = collectCanvasNodes(nodes);
  const removed = new Set(all.flatMap(removedMediaOf));
  const pictures = new Set(all.flatMap(({ id, type }) => (type === 'aiImage' ? id : [])));
  const pictured = new Set(
    collectCanvasEdges(edges).flatMap((edge) => (pictures.has(edge.target) ? shotOfLink(edge) : [])),
  );
  return (shotId, type) =>
    removed.has(keyOf(shotId, type)) ||
    (type === 'aiVideo' && removed.has(keyOf(shotId, 'aiImage')) && !pictured.has(shotId));
}

/** Whether any shot has lost a medium of this kind. */
export const hasRemovedMedia = (nodes: readonly GraphNode[], type: string) =>
  nodes.some((node) => removedMediaOf(node).some((key) => key.endsWith(` ${type}`)));
