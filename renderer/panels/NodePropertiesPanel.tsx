/*
 * Looks up the panel for the type of the selected node and connects it to the canvas store. Edits
 * and generation requests from the panel go back to the store under the node's id. With no node
 * selected, nothing is drawn.
 */
import { type ComponentType, Suspense } from 'react';
import type { CanvasNode, CanvasNodeType } from '../../common/canvas';
import { useTranslation } from '../language';
import { useCanvasNode, useCanvasStore } from '../stores';
import { Button, EmptyState, Spinner } from '../widgets';
import { closeNodePanel } from './frame/closeNodePanel';
import { NODE_PANELS } from './nodePanels';
import type { NodePanelProps } from './panelTypes';

/** The properties of the node that is chosen on the canvas. */
export function NodePropertiesPanel() {
  const node = useCanvasNode(useCanvasStore((canvas) => canvas.selectedNodeId));
  // The key mounts a fresh panel for each node, so local state such as an open dialog does not
  // pass to the next node of the same type.
  return node && <PanelOfNode key={node.id} node={node} />;
}

function PanelOfNode({ node: { id, type, data } }: { node: CanvasNode }) {
  const { t } = useTranslation();
  // The row of a kind takes that kind's data, which the compiler cannot see here.
  const Panel = NODE_PANELS[type as CanvasNodeType] as ComponentType<NodePanelProps> | undefined;
  if (!Panel) {
    return (
      <EmptyState
        title={t('canvas.noPanel', { type })}
        action={<Button onClick={closeNodePanel}>{t('common.close')}</Button>}
      />
    );
  }
  // Not a hook, so it may stand after the early return, while useTranslation has to stay above it.
  const { patchNodeData, generateNode } = useCanvasStore.getState();
  return (
    <Suspense fallback={<Spinner label={t('common.loading')} />}>
      <Panel
        nodeId={id}
        data={data as NodePanelProps['data']}
        onUpdate={(patch) => patchNodeData(id, patch)}
        onGenerate={(options) => generateNode(id, options)}
      />
    </Suspense>
  );
}
