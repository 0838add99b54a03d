import type { ComponentType } from 'react';
import type { CanvasNodeData, CanvasNodeType, OrderOptions } from '../../common/canvas';

/** What the right panel hands to the panel of a node. A panel is mounted anew for each node. */
export interface NodePanelProps<Kind extends CanvasNodeType = CanvasNodeType> {
  nodeId: string;
  /** In normal form: every field of the kind can be relied on. */
  data: CanvasNodeData[Kind];
  /** Lays the fields over the node's data; one that is undefined goes. */
  onUpdate(patch: Partial<CanvasNodeData[Kind]>): void;
  /** Orders what the node makes. Reasons against it stand in the node afterwards; answers whether the order went out. */
  onGenerate(options?: OrderOptions): Promise<boolean>;
}

/**
 * What the canvas hands to the dock of the one selected node. It stands under the graph in a column and has a height of
 * its own, `min(520px, 100% - 150px)` at most: the graph takes what is left.
 */
export interface NodeDockProps<Kind extends CanvasNodeType = CanvasNodeType>
  extends Omit<NodePanelProps<Kind>, 'onGenerate'> {
  /** Takes the selection away, and with it the dock. */
  onClose(): void;
}

export type NodePanels = { [Kind in CanvasNodeType]?: ComponentType<NodePanelProps<Kind>> };
export type NodeDocks = { [Kind in CanvasNodeType]?: ComponentType<NodeDockProps<Kind>> };
