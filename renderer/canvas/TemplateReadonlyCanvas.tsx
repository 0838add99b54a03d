import {
  applyNodeChanges,
  Background,
  BackgroundVariant,
  type Edge,
  type Node,
  type NodeTypes,
  ReactFlow,
  ReactFlowProvider,
  useReactFlow,
} from '@xyflow/react';
import { useContext, useDeferredValue, useEffect, useMemo, useState } from 'react';
import { type Canvas, type CanvasNode, DEFAULT_EDGE_OPTIONS, estimateNodeSize } from '../../common/canvas';
import { CanvasZoom } from './CanvasZoom';
import { DistanceView } from './DistanceView';
import { drawnEdges } from './drawnEdges';
import { FarEdges } from './FarEdges';
import { canvasNodeTypes } from './nodeTypes';
import { IsFar } from './parts/distance';
import { useWidgetNodes } from './useWidgetNodes';
import '@xyflow/react/dist/base.css';
import './canvas.css';

const NO_EDGES: Edge[] = [];
const READONLY_CANVAS_FIT_OPTIONS = { padding: 0.18, minZoom: 0.08, maxZoom: 1 };
/** By then the nodes have been measured. */
const FIT_AFTER_MS = 80;
/** Of more nodes than these nobody waits until each has been drawn and measured: those in sight soon are. */
const MANY = 100;

/** Somebody else's canvas, to be looked at: it moves and grows, and nothing in it can be pressed or changed. */
export function TemplateReadonlyCanvas({ canvas }: { canvas: Canvas }) {
  return (
    <ReactFlowProvider>
      <DistanceView className="canvas-view--readonly">
        <div className="canvas-graph">
          <Graph canvas={canvas} />
          <CanvasZoom />
        </div>
      </DistanceView>
    </ReactFlowProvider>
  );
}

function Graph({ canvas }: { canvas: Canvas }) {
  const { nodes: stored, edges } = useMemo(() => withOwnIds(canvas), [canvas]);
  const [nodes, setNodes] = useState(stored);
  useEffect(() => setNodes(stored), [stored]);
  const shown = useWidgetNodes(nodes);
  const links = drawnEdges({ nodes, edges });
  const isFar = useDeferredValue(useContext(IsFar));

  const { fitView } = useReactFlow();
  useEffect(() => {
    if (stored.length === 0) return;
    const timer = setTimeout(
      () => void fitView({ ...READONLY_CANVAS_FIT_OPTIONS, duration: 150 }),
      FIT_AFTER_MS,
    );
    return () => clearTimeout(timer);
  }, [stored, fitView]);

  return (
    <ReactFlow
      nodes={shown}
      edges={isFar ? NO_EDGES : (links as Edge[])}
      nodeTypes={canvasNodeTypes as unknown as NodeTypes}
      defaultEdgeOptions={DEFAULT_EDGE_OPTIONS}
      // The widget tells how large the nodes are once it has drawn them.
      onNodesChange={(changes) =>
        setNodes((known) => applyNodeChanges(changes, known as Node[]) as CanvasNode[])
      }
      fitView
      fitViewOptions={READONLY_CANVAS_FIT_OPTIONS}
      minZoom={0.05}
      maxZoom={2}
      onlyRenderVisibleElements
      nodesDraggable={false}
      nodesConnectable={false}
      nodesFocusable={false}
      edgesFocusable={false}
      elementsSelectable={false}
      deleteKeyCode={null}
      panOnScroll
      zoomOnScroll
    >
      <Background variant={BackgroundVariant.Dots} gap={24} size={1.2} />
      {isFar && <FarEdges edges={links} />}
    </ReactFlow>
  );
}

/**
 * What draws a node also tells the open canvas about it, by its id, and ids repeat from canvas to canvas. With ids that
 * no open canvas has, a stranger's nodes reach none of the user's own.
 */
function withOwnIds({ nodes, edges }: Canvas): Canvas {
  const own = (id: string) => `template:${id}`;
  return {
    nodes: nodes.map((node) => ({
      ...node,
      ...(nodes.length > MANY && { measured: estimateNodeSize(node) }),
      id: own(node.id),
      ...(node.parentId && { parentId: own(node.parentId) }),
      domAttributes: { inert: true },
    })),
    edges: edges.map((edge) => ({
      ...edge,
      id: own(edge.id),
      source: own(edge.source),
      target: own(edge.target),
    })),
  };
}
