import { type ComponentType, Suspense } from 'react';
import type { CanvasNodeType } from '../../common/canvas';
import { NODE_DOCKS, type NodeDockProps } from '../panels';
import { useCanvasNode, useCanvasStore } from '../stores';

/** The wide place under the canvas in which the one chosen node is made, for kinds that have one. */
export function CanvasDock() {
  const node = useCanvasNode(useCanvasStore((canvas) => canvas.selectedNodeId));
  const Dock = node && (NODE_DOCKS[node.type as CanvasNodeType] as ComponentType<NodeDockProps> | undefined);
  if (!Dock) return null;
  const { id, data } = node;
  return (
    <Suspense fallback={null}>
      <Dock
        key={id}
        nodeId={id}
        data={data as NodeDockProps['data']}
        onUpdate={(patch) => useCanvasStore.getState().patchNodeData(id, patch)}
        onClose={leaveNode}
      />
    </Suspense>
  );
}

/** Nothing is chosen any more: the list of all nodes is in the right panel. */
export function leaveNode(): void {
  useCanvasStore.getState().choose([], { opensPanel: true });
}
