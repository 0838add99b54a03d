import { type CanvasNode, estimateNodeSize, findWish, isFirst, type Size } from '../../common/canvas';

interface Viewport {
  x: number;
  y: number;
  zoom: number;
}
export interface Box extends Size {
  x: number;
  y: number;
}

/** Texts on nodes are made for it. */
const WORKING_ZOOM = 0.8;
/** Below it a canvas is a map, and no place to begin. */
export const LEAST_ZOOM = 0.45;

/** In pixels: what stays free around the nodes. */
const [TOP, SIDE] = [32, 24];
/** The tools over the lower edge cover no node. In a low canvas they are smaller. */
export const freeBelow = (height: number) => (height < 320 ? 48 : 72);

/** For the graph widget, to show all nodes in a view of this height. */
export function fitPadding(height: number) {
  const side = `${SIDE}px` as const;
  return { top: `${TOP}px`, left: side, right: side, bottom: `${freeBelow(height)}px` } as const;
}

const PICTURES = ['aiImage', 'aiVideo', 'image', 'video'];

/** The first sight of a canvas: all of it when it can be read then, else a wish, or where the pictures of its plan begin. */
export function openingViewport(nodes: readonly CanvasNode[], view: Size): Viewport {
  const roots = nodes.filter(({ parentId }) => parentId === undefined);
  const boxes = roots.map(boxOf);
  if (boxes.length === 0) return { x: 60, y: 80, zoom: WORKING_ZOOM };
  const left = Math.min(...boxes.map(({ x }) => x));
  const top = Math.min(...boxes.map(({ y }) => y));
  const width = Math.max(...boxes.map((box) => box.x + box.width)) - left;
  const height = Math.max(...boxes.map((box) => box.y + box.height)) - top;
  const room = { width: view.width - 2 * SIDE, height: view.height - TOP - freeBelow(view.height) };
  const fitting = Math.min(room.width / width, room.height / height, WORKING_ZOOM);
  if (fitting >= LEAST_ZOOM) {
    return {
      x: SIDE + (room.width - width * fitting) / 2 - left * fitting,
      y: TOP + (room.height - height * fitting) / 2 - top * fitting,
      zoom: fitting,
    };
  }
  // The texts of the plan stand before them. The corner itself may be empty.
  const pictures = roots.filter(({ type }) => PICTURES.includes(type));
  const planned = pictures.filter(({ position }) => position.x >= 0);
  const candidates = [planned, pictures, roots].find(({ length }) => length > 0)!;
  const { position: first } =
    findWish(nodes) ?? candidates.reduce((best, node) => (isFirst(node, best) ? node : best));
  return { x: SIDE - first.x * WORKING_ZOOM, y: TOP - first.y * WORKING_ZOOM, zoom: WORKING_ZOOM };
}

/** Roughly, as long as the node has not been drawn yet. */
export function boxOf(node: CanvasNode): Box {
  return { ...node.position, ...estimateNodeSize(node) };
}
