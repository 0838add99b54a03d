/*
 * Finds the outdated nodes once for the whole canvas and shares their ids through a context, from
 * which each node asks for itself by the id that the graph widget gives it.
 */
import { useNodeId } from '@xyflow/react';
import { createContext, type ReactNode, useContext, useDeferredValue, useMemo, useRef } from 'react';
import { findOutdated } from '../../../common/canvas';
import { isSame } from '../../../common/json';
import { useCanvasOutline } from '../../panels';
import { useCanvasStore } from '../../stores';

const Outdated = createContext<ReadonlySet<string>>(new Set());

/** Lets the nodes below say when their medium is older than what it was made from. */
export function OutdatedNodes({ children }: { children: ReactNode }) {
  // Typing comes first.
  const nodes = useDeferredValue(useCanvasOutline());
  const edges = useDeferredValue(useCanvasStore((canvas) => canvas.edges));
  const kept = useRef<ReadonlySet<string>>(new Set());
  const outdated = useMemo(() => {
    const found = findOutdated({ nodes, edges });
    // While the ids are the same the earlier set is handed on, so the context value doesn't change
    // and its readers aren't drawn anew.
    if (!isSame([...found], [...kept.current])) kept.current = found;
    return kept.current;
  }, [nodes, edges]);
  return <Outdated value={outdated}>{children}</Outdated>;
}

export function useIsOutdated(): boolean {
  const id = useNodeId();
  return useContext(Outdated).has(id ?? '');
}
