import { useReactFlow } from '@xyflow/react';
import { type RefObject, useEffect } from 'react';
import { useCanvasStore } from '../stores';

const MOVE_MS = 150;
/** What stays free beside the node, in pixels; its sign stands above it, and the tools lie over the lower edge. */
const FREE = { start: 32, end: 24, below: 72 };

/** A panel or a dock takes room from the canvas: it moves just so far that the chosen node stays in sight. */
export function useReveal(graph: RefObject<HTMLElement | null>): void {
  const { getInternalNode, getViewport, setViewport } = useReactFlow();
  useEffect(() => {
    const element = graph.current!;
    let [width, height] = [element.clientWidth, element.clientHeight];
    const observer = new ResizeObserver(() => {
      const before = { width, height };
      [width, height] = [element.clientWidth, element.clientHeight];
      const hasShrunk = width < before.width || height < before.height;
      const { selectedNodeId } = useCanvasStore.getState();
      const node = hasShrunk && selectedNodeId ? getInternalNode(selectedNodeId) : undefined;
      if (!node) return;
      const { x, y, zoom } = getViewport();
      const { positionAbsolute } = node.internals;
      const left = positionAbsolute.x * zoom + x;
      const top = positionAbsolute.y * zoom + y;
      const { width: wide = 0, height: high = 0 } = node.measured;
      const wasSeen =
        left < before.width && top < before.height && left + wide * zoom > 0 && top + high * zoom > 0;
      if (!wasSeen) return;
      const dx = pushInto(left, wide * zoom, width - FREE.end);
      const dy = pushInto(top, high * zoom, height - FREE.below);
      if (dx || dy) void setViewport({ x: x + dx, y: y + dy, zoom }, { duration: MOVE_MS });
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [graph, getInternalNode, getViewport, setViewport]);
}

/** How far to move what begins at `from`; its beginning counts more than its end. */
export function pushInto(from: number, length: number, end: number): number {
  return Math.max(Math.min(0, end - from - length), FREE.start - from);
}
