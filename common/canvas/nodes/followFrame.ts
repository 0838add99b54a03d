import { QUORVEL_MODES, type QuorvelStudioMode } from '../../generation/studio/modes';
import { isPlainObject, isSame, ownValue, textOf } from '../../json';
import { type AspectRatio, parseSizeText, reshapeFrame } from '../../visualSpec';
import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  type GraphEdge,
  type GraphNode,
  hasShots,
  nodesOfFilm,
  nodesOfShots,
  type RawGraph,
  targetsOf,
} from '../canvasGraph';
import { makesFilms } from './kinds';

type Patch = Record<string, unknown>;

/**
 * After a change of the project's frame: the new sizes of the pictures and films of its shots, by node. One with a shape of
 * its own keeps it, and so does what several shots share, such as a portrait.
 */
export function followFrame(
  canvas: RawGraph,
  from: AspectRatio,
  to: AspectRatio,
): ReadonlyMap<string, Patch> {
  if (!hasShots(canvas)) return new Map();
  const nodes = collectCanvasNodes(canvas.nodes);
  const isOfShots = findPicturesOfShots(nodes, collectCanvasEdges(canvas.edges));
  return new Map(
    nodes.flatMap((node): [string, Patch][] => {
      // A film whose picture was deleted hangs on no shot any more, and belongs to it all the same.
      const patch = (node.type !== 'aiImage' || isOfShots(node.id)) && reshape(node, from, to);
      return patch ? [[node.id, patch]] : [];
    }),
  );
}

function findPicturesOfShots(
  nodes: readonly GraphNode[],
  edges: readonly GraphEdge[],
): (pictureId: string) => boolean {
  const nodesOfShot = nodesOfShots(edges);
  const users = new Map<string, number>();
  for (const board of nodes) {
    for (const shot of collectStoryboardShots(board)) {
      for (const id of nodesOfShot(board.id, shot.id)) users.set(id, (users.get(id) ?? 0) + 1);
    }
  }
  const ofFilm = nodesOfFilm({ nodes, edges });
  const films = new Set(nodes.flatMap(({ id, type }) => (makesFilms(type) ? id : [])));
  const targets = targetsOf(edges);
  return (id) => {
    const next = targets.get(id) ?? [];
    if (users.has(id) && ofFilm.has(id)) return users.get(id) === 1 || next.some((other) => films.has(other));
    // One that the user has put in the place of a deleted one.
    return next.length > 0 && next.every((other) => films.has(other));
  };
}

function reshape({ type, data = {} }: GraphNode, from: AspectRatio, to: AspectRatio): Patch | undefined {
  const made = parseSizeText((isPlainObject(data.madeFrom) && textOf(data.madeFrom.size)) || '');
  const turn = (width: unknown, height: unknown) => {
    const size = { width: Number(width), height: Number(height) };
    const frame = size.width > 0 && size.height > 0 ? reshapeFrame(size, from, to) : undefined;
    // Who changes his mind gets the very size back in which the medium was made: 1536x1024 has no exact shape.
    const isAsMade = frame && made && isSame(reshapeFrame(made, to, to), frame);
    return isAsMade ? made : frame;
  };
  if (type === 'aiImage') {
    const size = parseSizeText(textOf(data.size) ?? '');
    const frame = turn(size?.width ?? data.width, size?.height ?? data.height);
    return frame && (size ? { size: `${frame.width}x${frame.height}` } : frame);
  }
  // The film keeps the frame of the one that it is made from.
  const mode = type === 'quorvelStudio' ? (data.mode as QuorvelStudioMode) : undefined;
  if (!makesFilms(type) || ownValue(QUORVEL_MODES, mode)?.needs.source) return undefined;
  if (type !== 'ltxDirector') return turn(data.width, data.height);
  const frame = turn(data.custom_width, data.custom_height);
  return frame && { custom_width: frame.width, custom_height: frame.height };
}
