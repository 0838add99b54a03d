import { useReactFlow, useStoreApi } from '@xyflow/react';
import { useEffect } from 'react';
import { type CanvasNode, findWish } from '../../common/canvas';
import { useCanvasStore } from '../stores';
import { isEditableTarget } from '../widgets';
import { boxOf } from './openingViewport';
import { reveal } from './useReveal';

/** A group that opens for the node, or a panel, takes its place first. */
const SETTLE_MS = 80;
const MOVE_MS = 150;
/** The last that was followed: who comes back to the canvas finds it as he left it. */
let followed = 0;

/** Brings into sight what the node tree and the group panel point at, and what is new. */
export function useFocusWishes(): void {
  const { getInternalNode, setCenter, getZoom, getViewport, setViewport } = useReactFlow();
  const graph = useStoreApi();
  const wish = useCanvasStore((canvas) => canvas.canvasFocusSeq);
  useEffect(() => {
    const { canvasFocusNodeId, canvasFocusMove } = useCanvasStore.getState();
    if (wish === followed || !canvasFocusNodeId) return;
    const timer = setTimeout(() => {
      const node = getInternalNode(canvasFocusNodeId);
      if (!node) return;
      followed = wish;
      if (findWish([node as unknown as CanvasNode])) chooseInPlaceOfOther(canvasFocusNodeId);
      const { x, y } = node.internals.positionAbsolute;
      const { width, height } = { ...boxOf(node as unknown as CanvasNode), ...node.measured };
      if (canvasFocusMove === 'reveal') {
        const to = reveal({ x, y, width, height }, getViewport(), graph.getState());
        void setViewport(to, { duration: MOVE_MS });
        return;
      }
      const zoom = Math.min(1, Math.max(0.75, getZoom()));
      void setCenter(x + width / 2, y + height / 2, { zoom, duration: MOVE_MS });
    }, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [wish, graph, getInternalNode, setCenter, getZoom, getViewport, setViewport]);
}

/** The panel of a node chosen before would offer to make that one again, beside the new one. */
function chooseInPlaceOfOther(nodeId: string): void {
  const { selectedNodeId, choose } = useCanvasStore.getState();
  if (selectedNodeId !== null && !isEditableTarget(document.activeElement)) choose([nodeId]);
}
