import { type ComponentType, memo } from 'react';
import type { CanvasNodeData, CanvasNodeType } from '../../../common/canvas';

/** What the graph widget hands to the renderer of a node. */
export interface NodeViewProps<Kind extends CanvasNodeType> {
  id: string;
  data: CanvasNodeData[Kind];
  selected?: boolean;
}

/** Drawn anew only for other data or another selection: the widget also tells each step of a drag. */
export function canvasNode<Kind extends CanvasNodeType>(View: ComponentType<NodeViewProps<Kind>>) {
  return memo(
    View,
    (before, now) =>
      before.id === now.id && before.data === now.data && Boolean(before.selected) === Boolean(now.selected),
  );
}
