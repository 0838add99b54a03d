import { useReactFlow, type Viewport } from '@xyflow/react';
import { type RefObject, useEffect } from 'react';
import type { Size } from '../../common/canvas';
import { useCanvasStore } from '../stores';
import { type Box, freeBelow, LEAST_ZOOM } from './openingViewport';

const MOVE_MS = 150;
/** What stays free beside the node, in pixels. */
const FREE = { start: 32, end: 24 };
/** Its sign stands above it, small when the canvas is low. */
const freeAbove = (height: number) => (height < 320 ? 20 : FREE.start);

/**
 * A panel or a dock takes room from the canvas: it moves, and under a dock steps back, just so far that the chosen node
 * stays in sight. When the room is free again, it returns, unless the user has gone elsewhere meanwhile.
 */
export function useReveal(graph: RefObject<HTMLElement | null>): void {
  const { getInternalNode, getViewport, setViewport } = useReactFlow();
  useEffect(() => {
    const element = graph.current!;
    const measure = (): Size => ({ width: element.clientWidth, height: element.clientHeight });
    let size = measure();
    let home: { viewport: Viewport; size: Size } | undefined;
    let goal: Viewport | undefined;
    let isMoving = false;

    function go(to: Viewport): void {
      goal = to;
      isMoving = true;
      void setViewport(to, { duration: MOVE_MS }).then(() => {
        if (goal === to) isMoving = false;
      });
    }

    const observer = new ResizeObserver(() => {
      const before = size;
      size = measure();
      const now = getViewport();
      const isAtGoal = goal && (isMoving || isSame(now, goal));
      const from = isAtGoal ? goal! : now;
      if (!isAtGoal) home = undefined;

      const { selectedNodeId } = useCanvasStore.getState();
      const node = selectedNodeId ? getInternalNode(selectedNodeId) : undefined;
      const box = node && {
        ...node.internals.positionAbsolute,
        width: node.measured.width ?? 0,
        height: node.measured.height ?? 0,
      };
      const isLower = size.height < before.height;
      if (isLower || size.width < before.width) {
        if (!box || !isInSight(box, from, before)) return;
        const to = reveal(box, isLower ? stepBack(box, from, size) : from, size);
        if (isSame(to, from)) return;
        home ??= { viewport: from, size: before };
        go(to);
      } else if (home && size.width >= home.size.width && size.height >= home.size.height) {
        go(box ? reveal(box, home.viewport, size) : home.viewport);
        home = undefined;
      }
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [graph, getInternalNode, getViewport, setViewport]);
}

const isSame = (one: Viewport, other: Viewport) =>
  Math.abs(one.x - other.x) < 1 && Math.abs(one.y - other.y) < 1 && Math.abs(one.zoom - other.zoom) < 0.001;

function isInSight(box: Box, { x, y, zoom }: Viewport, { width, height }: Size): boolean {
  const [left, top] = [box.x * zoom + x, box.y * zoom + y];
  return left < width && top < height && left + box.width * zoom > 0 && top + box.height * zoom > 0;
}

/** So far that the box fits into the view, as long as it can still be read. */
export function stepBack(box: Box, { x, y, zoom }: Viewport, { height }: Size): Viewport {
  const fitting = (height - freeAbove(height) - freeBelow(height)) / box.height;
  const next = Math.min(zoom, Math.max(LEAST_ZOOM, fitting));
  const [middleX, middleY] = [box.x + box.width / 2, box.y + box.height / 2];
  return { x: x + middleX * (zoom - next), y: y + middleY * (zoom - next), zoom: next };
}

/** Moves just so far that the box is in sight. */
export function reveal(box: Box, { x, y, zoom }: Viewport, { width, height }: Size): Viewport {
  return {
    x: x + pushInto(box.x * zoom + x, box.width * zoom, width - FREE.end),
    y: y + pushInto(box.y * zoom + y, box.height * zoom, height - freeBelow(height), freeAbove(height)),
    zoom,
  };
}

/** How far to move what begins at `from`; its beginning counts more than its end. */
export function pushInto(from: number, length: number, end: number, start = FREE.start): number {
  return Math.max(Math.min(0, end - from - length), start - from);
}
