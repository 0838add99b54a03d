import { getViewportForBounds, useReactFlow, useStoreApi, type Viewport } from '@xyflow/react';
import type { CanvasNode } from '../../common/canvas';
import { boxOf, fitPadding } from './openingViewport';
import { stepsTo } from './stepsTo';

/** For moves of the view that a button asks for. */
export const MOVE = { duration: 150 };

/** Brings the whole canvas into sight. */
export function useShowAll(): () => void {
  const { getNodesBounds, getViewport, setViewport } = useReactFlow();
  const graph = useStoreApi();

  /** A step a frame, until the user moves the view. */
  function take([next, ...others]: Viewport[]): void {
    if (!next) return;
    void setViewport(next);
    const { transform } = graph.getState();
    requestAnimationFrame(() => graph.getState().transform === transform && take(others));
  }

  return () => {
    const { width, height, minZoom, nodeLookup } = graph.getState();
    const nodes = [...nodeLookup.values()].filter(({ hidden }) => !hidden);
    if (nodes.length === 0) return;
    const to = getViewportForBounds(getNodesBounds(nodes), width, height, minZoom, 1, fitPadding(height));
    const boxes = nodes.map((node) => ({ ...boxOf(node as CanvasNode), ...node.internals.positionAbsolute }));
    const steps = stepsTo(to, getViewport(), { width, height }, boxes);
    if (steps.length === 1) void setViewport(to, MOVE);
    else take(steps);
  };
}
