import {
  applyBuiltTimeline,
  buildTimelineFromShots,
  collectStoryboardShotInputs,
  connectedDirectorNodeId,
} from '../../generation/director/fromStoryboard';
import type { CanvasNode } from '../CanvasDocument';
import type { Canvas } from '../canvasText';
import { addCanvasNode } from './addNodes';
import { mapNodes, moveNode, type Point } from './boxes';
import type { CanvasSurroundings } from './newNodeData';
import { isNodeOf } from './normalizeNodeData';

const BELOW_NODE_GAP = 80;
/** Of a storyboard that has not been drawn: more rather than less, so that nothing is covered. */
const USUAL_HEIGHT = 360;

/**
 * Lays out the shots of a storyboard on the timeline of the director that it feeds; without one, a new director is
 * made below it. Nothing when there is no such storyboard.
 */
export function syncDirectorFromStoryboard(
  canvas: Canvas,
  storyboardId: string,
  newDirectorId: string,
  surroundings: CanvasSurroundings,
): { canvas: Canvas; directorId: string } | undefined {
  const storyboard = canvas.nodes.find(({ id }) => id === storyboardId);
  if (!isNodeOf(storyboard, 'storyboard')) return undefined;
  const shots = collectStoryboardShotInputs(storyboard, canvas.nodes, canvas.edges);
  const known = connectedDirectorNodeId(storyboardId, canvas.nodes, canvas.edges);
  const directorId = known ?? newDirectorId;
  const { nodes, edges } = known ? canvas : addDirector(canvas, storyboard, directorId, surroundings);
  const filled = mapNodes(nodes, (node) => {
    if (node.id !== directorId || !isNodeOf(node, 'ltxDirector')) return node;
    const built = buildTimelineFromShots(shots, node.data.frame_rate);
    return { ...node, data: applyBuiltTimeline(node.data, built) };
  });
  return { canvas: { nodes: filled, edges }, directorId };
}

function addDirector(
  canvas: Canvas,
  storyboard: CanvasNode,
  id: string,
  surroundings: CanvasSurroundings,
): Canvas {
  const { nodes, edges } = addCanvasNode(
    canvas,
    { id, kind: 'ltxDirector', parentId: storyboard.id },
    surroundings,
  );
  // A group gives its members their places.
  if (storyboard.parentId !== undefined) return { nodes, edges };
  return {
    nodes: nodes.map((node) => (node.id === id ? moveNode(node, placeBelowNode(storyboard)) : node)),
    edges,
  };
}

export function placeBelowNode({ position, measured, style }: CanvasNode): Point {
  const height = [measured?.height, style?.height].find((value) => typeof value === 'number');
  return { x: position.x, y: position.y + Number(height ?? USUAL_HEIGHT) + BELOW_NODE_GAP };
}
