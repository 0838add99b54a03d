import { useRef } from 'react';
import type { CanvasNode } from '../../common/canvas';
import { useCanvasStore } from '../stores';

/**
 * The nodes as they were when one last changed what it holds or where it belongs: who lists or counts them is not drawn
 * anew for each step of a drag.
 */
export function useCanvasOutline(): CanvasNode[] {
  const kept = useRef<CanvasNode[]>([]);
  return useCanvasStore(({ nodes }) => {
    if (!isSameOutline(kept.current, nodes)) kept.current = nodes;
    return kept.current;
  });
}

function isSameOutline(before: readonly CanvasNode[], now: readonly CanvasNode[]): boolean {
  return (
    before === now ||
    (before.length === now.length &&
      now.every((node, at) => {
        const other = before[at]!;
        return (
          node === other ||
          (node.data === other.data && node.id === other.id && node.parentId === other.parentId)
        );
      }))
  );
}
