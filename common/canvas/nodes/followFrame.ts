import { QUORVEL_MODES, type QuorvelStudioMode } from '../../generation/studio/modes';
import { ownValue, textOf } from '../../json';
import { type AspectRatio, parseSizeText, reshapeFrame } from '../../visualSpec';
import {
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  type GraphNode,
  nodesOfFilm,
  nodesOfShots,
  type RawGraph,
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
  const nodes = collectCanvasNodes(canvas.nodes);
  const edges = collectCanvasEdges(canvas.edges);
  const nodesOfShot = nodesOfShots(edges);
  const users = new Map<string, number>();
  for (const board of nodes) {
    for (const shot of collectStoryboardShots(board)) {
      for (const id of nodesOfShot(board.id, shot.id)) users.set(id, (users.get(id) ?? 0) + 1);
    }
  }
  const ofFilm = nodesOfFilm(canvas);
  const films = new Set(nodes.flatMap(({ id, type }) => (makesFilms(type) ? id : [])));
  const firstFrames = new Set(edges.flatMap(({ source, target }) => (films.has(target) ? source : [])));
  const isOfShots = ({ id, type }: GraphNode) =>
    ofFilm.has(id) && users.has(id) && (type !== 'aiImage' || users.get(id) === 1 || firstFrames.has(id));
  return new Map(
    nodes.flatMap((node): [string, Patch][] => {
      const patch = isOfShots(node) && reshape(node, from, to);
      return patch ? [[node.id, patch]] : [];
    }),
  );
}

function reshape({ type, data = {} }: GraphNode, from: AspectRatio, to: AspectRatio): Patch | undefined {
  const turn = (width: unknown, height: unknown) =>
    Number(width) > 0 && Number(height) > 0
      ? reshapeFrame({ width: Number(width), height: Number(height) }, from, to)
      : undefined;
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
