import { useReactFlow } from '@xyflow/react';
import { useEffect } from 'react';
import { useCanvasStore } from '../stores';

/** A group that opens for the node, or a panel, takes its place first. */
const SETTLE_MS = 80;
const MOVE_MS = 150;

/** Brings into sight what the node tree and the group panel point at. */
export function useFocusWishes(): void {
  const { getInternalNode, setCenter, getZoom } = useReactFlow();
  const wish = useCanvasStore((canvas) => canvas.canvasFocusSeq);
  useEffect(() => {
    const { canvasFocusNodeId } = useCanvasStore.getState();
    if (wish === 0 || !canvasFocusNodeId) return;
    const timer = setTimeout(() => {
      const node = getInternalNode(canvasFocusNodeId);
      if (!node) return;
      const { x, y } = node.internals.positionAbsolute;
      const { width = 280, height = 120 } = node.measured;
      const zoom = Math.min(1, Math.max(0.75, getZoom()));
      void setCenter(x + width / 2, y + height / 2, { zoom, duration: MOVE_MS });
    }, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [wish, getInternalNode, setCenter, getZoom]);
}
