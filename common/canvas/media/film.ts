import { collectCanvasNodes, type GraphNode, hasShots, nodesOfFilm, type RawGraph } from '../canvasGraph';
import { isMadeByRun, nodeHasResult } from '../nodes/kinds';

type Ask = (node: Pick<GraphNode, 'id' | 'type'>) => boolean;

/** Whether a medium is made for the film: that of a shot, or music. Others may lie on the canvas for themselves. */
export function findFilmNodes(canvas: RawGraph): Ask {
  const ofFilm = nodesOfFilm(canvas);
  return ({ id, type }) => type === 'aiMusic' || ofFilm.has(id);
}

/**
 * Whether the film waits for a medium. A picture that no shot leads to was wished for by itself, as a cover is; without
 * shots nobody knows.
 */
export function findAwaitedMedia(canvas: RawGraph): Ask {
  if (!hasShots(canvas)) return () => true;
  const isOfFilm = findFilmNodes(canvas);
  return (node) => node.type !== 'aiImage' || isOfFilm(node);
}

/** Whether anything has been made for the shots of a canvas. A picture of the user's own may have been there before them. */
export function hasMediaOfShots(canvas: RawGraph): boolean {
  const isAwaited = findAwaitedMedia(canvas);
  return collectCanvasNodes(canvas.nodes).some(
    (node) => isAwaited(node) && isMadeByRun(node) && nodeHasResult(node.type, node.data ?? {}),
  );
}
