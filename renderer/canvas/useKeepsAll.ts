import { useReactFlow, useStoreApi } from '@xyflow/react';
import { useCallback, useState } from 'react';

/**
 * Only nodes in sight are drawn. But once all are, as on a map, they stay until the user comes near again: while the map
 * is moved about, hundreds would leave and enter at its edges. Call `check` when a move has ended.
 */
export function useKeepsAll(isFar: boolean): { keepsAll: boolean; check: () => void } {
  const store = useStoreApi();
  const { getNodesBounds, getNodes, getViewport } = useReactFlow();
  const [wereAllSeen, setAllSeen] = useState(false);
  if (!isFar && wereAllSeen) setAllSeen(false);
  const check = useCallback(() => {
    const { width, height } = store.getState();
    const { x, y, zoom } = getViewport();
    const box = getNodesBounds(getNodes().filter(({ hidden }) => !hidden));
    const [left, top] = [box.x * zoom + x, box.y * zoom + y];
    const areAllSeen =
      left >= 0 && top >= 0 && left + box.width * zoom <= width && top + box.height * zoom <= height;
    if (areAllSeen) setAllSeen(true);
  }, [store, getNodesBounds, getNodes, getViewport]);
  return { keepsAll: isFar && wereAllSeen, check };
}
