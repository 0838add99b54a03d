import { type ComponentType, Suspense } from 'react';
import type { CanvasNodeType } from '../../common/canvas';
import { NODE_DOCKS, type NodeDockProps } from '../panels';
import { useCanvasNode, useCanvasStore, useProjectStore } from '../stores';

/** The wide place under the canvas in which the one chosen node is made, for kinds that have one. */
export function CanvasDock() {
  const nodeId = useCanvasStore(({ nodes }) => {
    const chosen = nodes.filter(({ selected }) => selected);
    return chosen.length === 1 ? chosen[0]!.id : null;
  });
  const node = useCanvasNode(nodeId);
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

/** Nothing is chosen any more: the list of all nodes takes the place of the panel. */
export function leaveNode(): void {
  const { selectNode, markNodes } = useCanvasStore.getState();
  markNodes([]);
  selectNode(null);
  useProjectStore.getState().setRightPanelMode('node-tree');
}
