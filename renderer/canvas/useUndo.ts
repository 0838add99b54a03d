import { useStoreApi } from '@xyflow/react';
import { t } from '../language';
import { useCanvasStore } from '../stores';
import { useToastStore } from '../widgets';
import { useCanvasKey } from './useCanvasKey';
import { useShowAll } from './useShowAll';

/** Takes back the last deletion or layout: by the button that calls the answer, and by Ctrl+Z anywhere outside of texts. */
export function useUndo(): () => void {
  const graph = useStoreApi();
  const showAll = useShowAll();

  function undo(): void {
    const count = useCanvasStore.getState().undo();
    if (count > 0) {
      useToastStore.getState().addToast({ message: t('canvas.undoRestored', { count }), tone: 'success' });
    }
    // A layout has taken the view along. The graph widget learns the old places with the next frame.
    requestAnimationFrame(() => isAnyInSight(graph.getState()) || showAll());
  }

  useCanvasKey('z', () => {
    const { canUndo } = useCanvasStore.getState();
    if (canUndo) undo();
    return canUndo;
  });
  return undo;
}

type Graph = ReturnType<ReturnType<typeof useStoreApi>['getState']>;

function isAnyInSight({ nodeLookup, transform: [x, y, zoom], width, height }: Graph): boolean {
  return [...nodeLookup.values()].some(({ internals, measured }) => {
    const { positionAbsolute } = internals;
    const [left, top] = [positionAbsolute.x * zoom + x, positionAbsolute.y * zoom + y];
    const [right, bottom] = [left + (measured.width ?? 0) * zoom, top + (measured.height ?? 0) * zoom];
    return left < width && top < height && right > 0 && bottom > 0;
  });
}
