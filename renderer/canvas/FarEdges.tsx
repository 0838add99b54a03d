import {
  getBezierPath,
  type InternalNode,
  Position,
  useStore,
  useStoreApi,
  ViewportPortal,
} from '@xyflow/react';
import { type MouseEvent, type ReactElement, useRef } from 'react';
import { useCanvasStore } from '../stores';
import { joinClassNames } from '../widgets';
import type { DrawnEdge } from './drawnEdges';

interface Drawn {
  edge: DrawnEdge;
  source: InternalNode | undefined;
  target: InternalNode | undefined;
  element: ReactElement | null;
}

/**
 * All links in one drawing, as they are seen from afar. The graph widget makes a drawing of each, that follows every move
 * of the canvas by itself: with hundreds in sight this is half the work of a move.
 */
export function FarEdges({ edges }: { edges: readonly DrawnEdge[] }) {
  const graph = useStoreApi();
  // Places and sizes are in the lookup, which tells nobody of its changes.
  useStore((state) => state.nodes);
  const { nodeLookup } = graph.getState();
  const drawn = useRef(new Map<string, Drawn>());

  const now = new Map<string, Drawn>();
  for (const edge of edges) {
    const [source, target] = [nodeLookup.get(edge.source), nodeLookup.get(edge.target)];
    const known = drawn.current.get(edge.id);
    const isSame = known?.edge === edge && known.source === source && known.target === target;
    now.set(edge.id, isSame ? known : { edge, source, target, element: drawEdge(edge, source, target) });
  }
  drawn.current = now;

  function choose({ target }: MouseEvent) {
    const { edgeId } = (target as SVGElement).dataset;
    const { applyEdgeChanges, markNodes } = useCanvasStore.getState();
    markNodes([]);
    applyEdgeChanges(edges.map(({ id }) => ({ id, type: 'select', selected: id === edgeId })));
  }
  return (
    <ViewportPortal>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: for keyboards each link has the focus from near */}
      <svg className="far-edges" role="presentation" tabIndex={-1} onClick={choose}>
        <defs>
          <marker
            id="far-arrow"
            className="react-flow__arrowhead"
            markerWidth="12"
            markerHeight="12"
            viewBox="-10 -10 20 20"
            orient="auto"
          >
            <polyline points="-5,-4 0,0 -5,4 -5,-4" />
          </marker>
        </defs>
        {[...now.values()].map(({ element }) => element)}
      </svg>
    </ViewportPortal>
  );
}

function drawEdge(edge: DrawnEdge, source?: InternalNode, target?: InternalNode): ReactElement | null {
  const from = placeOf(source, 'source', edge.sourceHandle);
  const to = placeOf(target, 'target', edge.targetHandle);
  if (!from || !to || source?.hidden || target?.hidden) return null;
  const [path] = getBezierPath({
    sourceX: from.x,
    sourceY: from.y,
    sourcePosition: from.side,
    targetX: to.x,
    targetY: to.y,
    targetPosition: to.side,
  });
  return (
    <g
      key={edge.id}
      className={joinClassNames('react-flow__edge', edge.className, edge.selected && 'selected')}
    >
      <path className="react-flow__edge-path" d={path} markerEnd="url(#far-arrow)" />
      <path className="far-edges__room" d={path} data-edge-id={edge.id} />
    </g>
  );
}

/** The middle of the outer side of a handle. */
function placeOf(node: InternalNode | undefined, end: 'source' | 'target', handleId?: string | null) {
  const handles = node?.internals.handleBounds?.[end];
  const handle = handleId ? handles?.find(({ id }) => id === handleId) : handles?.[0];
  if (!node || !handle) return undefined;
  const { x, y } = node.internals.positionAbsolute;
  const { position: side, width, height } = handle;
  const across = { [Position.Left]: 0, [Position.Right]: width }[side as string] ?? width / 2;
  const down = { [Position.Top]: 0, [Position.Bottom]: height }[side as string] ?? height / 2;
  return { x: x + handle.x + across, y: y + handle.y + down, side };
}
