import {
  Background,
  BackgroundVariant,
  type Edge,
  type Node,
  type NodeChange,
  type NodeTypes,
  ReactFlow,
  type ReactFlowState,
  SelectionMode,
  useKeyPress,
  useStoreApi,
  type Viewport,
} from '@xyflow/react';
import {
  type KeyboardEvent,
  type MouseEvent,
  useCallback,
  useContext,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { DEFAULT_EDGE_OPTIONS, findWish } from '../../common/canvas';
import { t } from '../language';
import { useCanvasStore } from '../stores';
import { isEditableTarget, joinClassNames } from '../widgets';
import { leaveNode } from './CanvasDock';
import { CanvasMap } from './CanvasMap';
import { type DrawnEdge, drawnEdges } from './drawnEdges';
import { FarEdges } from './FarEdges';
import { canvasNodeTypes } from './nodeTypes';
import { openingViewport } from './openingViewport';
import { IsFar } from './parts/distance';
import { useCanvasKey } from './useCanvasKey';
import { useFocusWishes } from './useFocusWishes';
import { useKeepsAll } from './useKeepsAll';
import { useSpokenTexts } from './useSpokenTexts';
import { useWidgetNodes } from './useWidgetNodes';
import '@xyflow/react/dist/base.css';

const NO_EDGES: Edge[] = [];
/** Where the user was on each canvas, with the wish that he could see there, until the window closes. */
const views = new Map<string, { viewport: Viewport; wish?: string }>();

interface CanvasGraphProps {
  /** Tells this canvas from others. */
  place: string;
  /** Asks before these nodes go. */
  onDelete: (nodeIds: readonly string[]) => void;
}

/** The graph itself. Gestures become verbs of the store. */
export function CanvasGraph({ place, onDelete }: CanvasGraphProps) {
  const nodes = useWidgetNodes(useCanvasStore((canvas) => canvas.nodes));
  const edges = useCanvasStore(drawnEdges);
  const { applyNodeChanges, applyEdgeChanges, connectNodes } = useCanvasStore.getState();
  const spoken = useSpokenTexts();
  const graph = useStoreApi();
  const box = useRef<HTMLDivElement>(null);
  const [wish] = useState(() => findWish(useCanvasStore.getState().nodes)?.id);
  const [opening, setOpening] = useState(() => {
    const last = views.get(place);
    return !wish || wish === last?.wish ? last?.viewport : undefined;
  });
  const isFar = useContext(IsFar);
  // Not in the middle of a turn of the wheel.
  const isMap = useDeferredValue(isFar);
  // The nodes are there first.
  const links = useDeferredValue(edges, NO_EDGES as DrawnEdge[]);
  useFocusWishes();
  useLayoutEffect(() => {
    const { clientWidth: width, clientHeight: height } = box.current!;
    setOpening((known) => known ?? openingViewport(useCanvasStore.getState().nodes, { width, height }));
  }, []);

  // The same functions for every step of a drag: the widget tells all nodes of another one.
  const changeNodes = useCallback(
    (changes: NodeChange[]) => {
      const gone = changes.flatMap((change) => (change.type === 'remove' ? change.id : []));
      if (gone.length > 0) onDelete(gone);
      const others = changes.filter(
        (change) =>
          change.type !== 'remove' &&
          !(change.type === 'select' && change.selected && isAroundBox(change.id, graph.getState())),
      );
      if (others.length > 0) applyNodeChanges(others);
    },
    [graph, onDelete, applyNodeChanges],
  );

  /** The widget lays a sheet over all that a box has chosen; a click on it is for what lies beneath. */
  function click({ target, clientX, clientY }: MouseEvent) {
    if (!(target as HTMLElement).matches('.react-flow__nodesselection-rect')) return;
    graph.setState({ nodesSelectionActive: false });
    const node = document
      .elementsFromPoint(clientX, clientY)
      .map((element) => element.closest<HTMLElement>('.react-flow__node'))
      .find((element) => element !== null);
    if (!node?.dataset.id) return leaveNode();
    openNode(node.dataset.id);
    node.focus({ preventScroll: true });
  }

  useCanvasKey('a', () => {
    const { nodes, choose } = useCanvasStore.getState();
    choose(nodes.flatMap(({ id, hidden }) => (hidden ? [] : id)));
    // The next key may be for all of them.
    box.current?.focus({ preventScroll: true });
    return true;
  });
  const isMovingView = useKeyPress('Space');
  // A deleted node takes the focus along, and the next key may be for the canvas.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever nodes have come or gone
  useEffect(() => {
    if (document.activeElement === document.body) box.current?.focus({ preventScroll: true });
  }, [nodes.length]);

  const { keepsAll, check } = useKeepsAll(isFar);
  const endMove = useCallback(
    (_event: unknown, viewport: Viewport) => {
      views.set(place, { viewport, wish });
      check();
    },
    [place, wish, check],
  );

  function press(event: KeyboardEvent) {
    if (event.defaultPrevented || isEditableTarget(event.target)) return;
    const { key, target } = event;
    if (key === 'Delete' || key === 'Backspace') {
      const canvas = useCanvasStore.getState();
      const chosen = canvas.nodes.filter(({ selected }) => selected);
      const links = canvas.edges.filter(({ selected }) => selected);
      if (chosen.length > 0) onDelete(chosen.map(({ id }) => id));
      else if (links.length > 0) applyEdgeChanges(links.map(({ id }) => ({ id, type: 'remove' })));
    }
    if (key === 'Escape') {
      useCanvasStore.getState().choose([]);
      // What had it may be gone with the choice.
      box.current?.focus({ preventScroll: true });
    }
    // The graph widget marks the node that has the focus; its panel belongs to that.
    const nodeId = (target as HTMLElement).matches('.react-flow__node')
      ? (target as HTMLElement).dataset.id
      : undefined;
    const isForMore = event.shiftKey || event.ctrlKey || event.metaKey;
    if ((key === 'Enter' || key === ' ') && nodeId && !isForMore) openNode(nodeId);
  }

  return (
    // A press on the empty canvas gives it the focus, and a closed menu gives it back, so that the keys go on working.
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for a form
    <div
      ref={box}
      role="group"
      aria-label={t('sidebar.canvas')}
      className={joinClassNames('canvas-graph__pane', isMovingView && 'canvas-graph__pane--moving')}
      tabIndex={-1}
      onKeyDown={press}
      onClick={click}
    >
      {opening && (
        <ReactFlow
          nodes={nodes}
          edges={isMap ? NO_EDGES : (links as Edge[])}
          nodeTypes={canvasNodeTypes as unknown as NodeTypes}
          defaultEdgeOptions={DEFAULT_EDGE_OPTIONS}
          defaultViewport={opening}
          minZoom={0.1}
          maxZoom={2}
          onlyRenderVisibleElements={!keepsAll}
          selectionMode={SelectionMode.Partial}
          panOnScroll
          panOnScrollSpeed={0.5}
          zoomOnScroll
          deleteKeyCode={null}
          // From node to node, past the links.
          edgesFocusable={false}
          ariaLabelConfig={spoken}
          multiSelectionKeyCode={MORE_KEYS}
          onNodesChange={changeNodes}
          onEdgesChange={applyEdgeChanges}
          onConnect={connectNodes}
          onNodeClick={clickNode}
          onPaneClick={leaveNode}
          onMoveEnd={endMove}
        >
          {!isFar && <Background variant={BackgroundVariant.Dots} gap={24} size={1.2} />}
          {isMap && <FarEdges edges={links} />}
          {nodes.length > 0 && <CanvasMap />}
        </ReactFlow>
      )}
    </div>
  );
}

/** With one of them the widget adds a node to the chosen ones, or takes it out again. */
const MORE_KEYS = ['Shift', 'Control', 'Meta'];

/** A selection box that begins inside a group is for its members: the group itself would take all of them along. */
function isAroundBox(nodeId: string, { userSelectionRect: drawn, nodeLookup }: ReactFlowState): boolean {
  const node = nodeLookup.get(nodeId);
  if (!drawn || node?.type !== 'nodeGroup') return false;
  const { x, y } = node.internals.positionAbsolute;
  const { width = 0, height = 0 } = node.measured;
  const { startX, startY } = drawn;
  return startX > x && startX < x + width && startY > y && startY < y + height;
}

function clickNode({ shiftKey, ctrlKey, metaKey }: MouseEvent, { id }: Node): void {
  if (!shiftKey && !ctrlKey && !metaKey) openNode(id);
}

function openNode(nodeId: string): void {
  useCanvasStore.getState().choose([nodeId], { opensPanel: true });
}
