import { NodeResizer, Position, useNodeId } from '@xyflow/react';
import { TriangleAlert } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import type { CanvasNodeStatus, CanvasNodeType } from '../../../common/canvas';
import { useTranslation } from '../../language';
import { NODE_KINDS, NodeSign } from '../../panels';
import { isTaskOf, reasonOfWait, useCanvasStore, useMediaTaskStore, usePlace } from '../../stores';
import { joinClassNames } from '../../widgets';
import { NodeHandle } from './NodeHandle';
import { useNodeNews } from './nodeNews';

interface NodeFrameProps {
  kind: CanvasNodeType;
  className?: string;
  selected?: boolean;
  status?: CanvasNodeStatus;
  /** The smallest size it can be dragged to; without one it keeps its size. */
  least?: { width: number; height: number };
  /** Dragged larger, it keeps its proportions. */
  keepsShape?: boolean;
  /** The id of the handle at which links arrive; null for none. */
  target?: string | null;
  /** Where the handle sits from which links leave. */
  sourceSide?: Position;
  style?: CSSProperties;
  children: ReactNode;
}

/** What all nodes share: the outline of the chosen one, and the points where links begin and end. */
export function NodeFrame({
  kind,
  className,
  selected,
  status,
  least,
  keepsShape,
  target = 'target',
  sourceSide = Position.Right,
  style,
  children,
}: NodeFrameProps) {
  return (
    <div
      className={joinClassNames(
        'canvas-node',
        className,
        `tl-sense--${NODE_KINDS[kind].sense}`,
        selected && 'canvas-node--selected',
        status === 'generating' && 'canvas-node--generating',
        status === 'error' && 'canvas-node--failed',
      )}
      style={style}
    >
      {selected && least && <Corners least={least} keepsShape={keepsShape} />}
      {target !== null && <NodeHandle type="target" position={Position.Left} id={target} />}
      {children}
      <NodeHandle type="source" position={sourceSide} id="source" />
    </div>
  );
}

/** To drag the node larger. Of several chosen ones nobody drags a corner, and a thousand would need four each. */
function Corners({ least, keepsShape }: Required<Pick<NodeFrameProps, 'least'>> & { keepsShape?: boolean }) {
  const isAlone = useCanvasStore((canvas) => canvas.selectedNodeId !== null);
  return (
    isAlone && (
      <NodeResizer
        minWidth={least.width}
        minHeight={least.height}
        keepAspectRatio={keepsShape}
        lineClassName="canvas-node__resize-line"
        handleClassName="canvas-node__resize-handle"
      />
    )
  );
}

interface NodeMarkProps {
  kind: CanvasNodeType;
  /** What the picture is, such as "Result". */
  text?: string;
  isWarning?: boolean;
  name?: string;
  title?: string;
}

/** Stands above pictures and films, outside the node's box: nothing lies on the picture. */
export function NodeMark({ kind, text, isWarning, name, title }: NodeMarkProps) {
  const { t } = useTranslation();
  const latest = useNodeNews();
  const news = isWarning ? undefined : latest;
  return (
    <div className="canvas-node__mark" title={title ?? (news && t(`canvas.${news}.hint`)) ?? name}>
      <NodeSign kind={kind} size={18} />
      {news && <span className="canvas-node__mark-warning">{t(`canvas.${news}.mark`)}</span>}
      {text && !news && <span className={isWarning ? 'canvas-node__mark-warning' : undefined}>{text}</span>}
      {name && <span className="canvas-node__name tl-one-line">{name}</span>}
    </div>
  );
}

/** Why nothing was made. Of a long reason the rest is in the panel, and under the pointer. */
export function NodeFailure({ reason }: { reason: string }) {
  return (
    <p className="node-alert" role="alert" title={reason}>
      <TriangleAlert size={24} />
      <span>{reason}</span>
    </p>
  );
}

/** Light that travels through what is being made. */
export function NodeLight({ label }: { label: string }) {
  const reason = useReasonOfWait();
  return (
    <div className="node-shimmer" role="img" aria-label={reason ?? label} title={reason}>
      {reason && <span>{reason}</span>}
    </div>
  );
}

/** Why the order of the node goes on only later. */
export function useReasonOfWait(): string | undefined {
  const nodeId = useNodeId();
  const place = usePlace();
  return useMediaTaskStore(({ tasks }) =>
    reasonOfWait(tasks.filter((task) => task.nodeId === nodeId && isTaskOf(place, task))),
  );
}
