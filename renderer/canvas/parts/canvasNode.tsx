import { type ComponentType, memo, useContext, useDeferredValue } from 'react';
import type { CanvasNodeData, CanvasNodeType } from '../../../common/canvas';
import { CrowdNode, crowdLook } from './CrowdNode';
import { IsCrowd } from './distance';

/** What the graph widget hands to the renderer of a node. */
export interface NodeViewProps<Kind extends CanvasNodeType> {
  id: string;
  data: CanvasNodeData[Kind];
  selected?: boolean;
}

/** What it also hands over: the size that it knows of the node. */
interface WidgetProps<Kind extends CanvasNodeType> extends NodeViewProps<Kind> {
  type: Kind;
  height?: number;
}

const isSame = <Props extends NodeViewProps<CanvasNodeType>>(before: Props, now: Props) =>
  before.id === now.id && before.data === now.data && Boolean(before.selected) === Boolean(now.selected);

/** Drawn anew only for other data or another selection: the widget also tells each step of a drag. */
export function canvasNode<Kind extends CanvasNodeType>(View: ComponentType<NodeViewProps<Kind>>) {
  const Whole = memo(View, isSame) as unknown as ComponentType<NodeViewProps<Kind>>;
  function Node({ id, type, data, selected, height }: WidgetProps<Kind>) {
    // Not in the middle of a turn of the wheel.
    const isCrowd = useDeferredValue(useContext(IsCrowd));
    const look = isCrowd && height ? crowdLook(type, data) : undefined;
    if (look) return <CrowdNode {...look} height={height!} />;
    return <Whole id={id} data={data} selected={selected} />;
  }
  return memo(
    Node,
    (before, now) => isSame(before, now) && before.height === now.height,
  ) as unknown as typeof Whole;
}
