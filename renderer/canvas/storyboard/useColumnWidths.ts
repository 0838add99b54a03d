/*
 * During a drag the width lives in local state, laid over the stored widths, so the canvas store
 * is written once at the end instead of at each move. `startDrag` hangs its listeners on the
 * document, which lets the pointer leave the narrow handle, and `stop` holds the one way to take
 * them off again.
 */
import { useReactFlow } from '@xyflow/react';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import {
  type CanvasNodeData,
  clampStoryboardColumnWidth,
  storyboardColumnWidths,
} from '../../../common/canvas';
import { useCanvasStore } from '../../stores';

/** The widths that the user has dragged, the one under the pointer as it is now. They are written when it is let go. */
export function useColumnWidths(nodeId: string, data: CanvasNodeData['storyboard']) {
  const { customColumns, columnWidths: stored } = data;
  const [live, setLive] = useState<{ column: string; width: number }>();
  const { getZoom } = useReactFlow();
  const stop = useRef(() => {});
  // Reads `stop.current` at unmount, so it ends a drag begun long after this effect ran. The width
  // dragged so far is dropped, not written.
  useEffect(() => () => stop.current(), []);

  function startDrag(column: string, event: PointerEvent): void {
    const from = storyboardColumnWidths(customColumns, stored)[column];
    event.stopPropagation();
    event.preventDefault();
    if (from === undefined) return;
    const startX = event.clientX;
    // The edge stays under the pointer, from near and from afar.
    const zoom = getZoom();
    let width = from;
    const move = ({ clientX }: globalThis.PointerEvent) => {
      // Pointer pixels become canvas units: from 200, a move of 50 pixels at zoom 0.5 gives 200 +
      // 100 = 300, before the clamp.
      width = clampStoryboardColumnWidth(column, from + (clientX - startX) / zoom);
      setLive({ column, width });
    };
    const release = () => {
      stop.current();
      setLive(undefined);
      // A mere press, or a drag back to the start, writes nothing.
      if (width === from) return;
      useCanvasStore.getState().patchNodeData(nodeId, { columnWidths: { ...stored, [column]: width } });
    };
    stop.current = () => {
      document.removeEventListener('pointermove', move);
      document.removeEventListener('pointerup', release);
      document.removeEventListener('pointercancel', release);
      document.body.classList.remove('is-resizing-column');
      stop.current = () => {};
    };
    document.addEventListener('pointermove', move);
    document.addEventListener('pointerup', release);
    document.addEventListener('pointercancel', release);
    document.body.classList.add('is-resizing-column');
    setLive({ column, width });
  }

  return {
    widths: live ? { ...stored, [live.column]: live.width } : stored,
    dragged: live?.column,
    startDrag,
  };
}
