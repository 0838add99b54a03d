import { useNodeId } from '@xyflow/react';
import { createContext, type ReactNode, useContext, useDeferredValue, useMemo, useRef } from 'react';
import { findOutdated, findUnused } from '../../../common/canvas';
import { isSame } from '../../../common/json';
import { useCanvasOutline } from '../../panels';
import { useCanvasStore } from '../../stores';

/** What became of a medium since it was made; each has its texts under "canvas". */
type News = 'outdated' | 'unused';

const NodeNews = createContext<ReadonlyMap<string, News>>(new Map());

/**
 * Lets the nodes below say when their medium is older than what it was made from, or when its shot was removed. Among
 * thousands this takes longer than a letter that is typed: it is found out once for all who ask.
 */
export function WithNodeNews({ children }: { children: ReactNode }) {
  // Typing comes first.
  const nodes = useDeferredValue(useCanvasOutline());
  const edges = useDeferredValue(useCanvasStore((canvas) => canvas.edges));
  const kept = useRef<ReadonlyMap<string, News>>(new Map());
  const news = useMemo(() => {
    const canvas = { nodes, edges };
    const found = new Map<string, News>([
      ...[...findOutdated(canvas)].map((id) => [id, 'outdated'] as const),
      ...[...findUnused(canvas)].map((id) => [id, 'unused'] as const),
    ]);
    if (!isSame([...found], [...kept.current])) kept.current = found;
    return kept.current;
  }, [nodes, edges]);
  return <NodeNews value={news}>{children}</NodeNews>;
}

export function useNodeNews(): News | undefined {
  const id = useNodeId();
  return useAllNews().get(id ?? '');
}

/** By the ids of the nodes. */
export const useAllNews = () => useContext(NodeNews);
