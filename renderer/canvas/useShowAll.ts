import { useReactFlow, useStoreApi } from '@xyflow/react';
import { fitPadding } from './openingViewport';

/** For moves of the view that a button asks for. */
export const MOVE = { duration: 150 };

/** Brings the whole canvas into sight. */
export function useShowAll(): () => void {
  const { fitView } = useReactFlow();
  const graph = useStoreApi();
  return () => void fitView({ ...MOVE, padding: fitPadding(graph.getState().height), maxZoom: 1 });
}
