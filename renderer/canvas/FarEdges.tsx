import {
  getBezierPath,
  type InternalNode,
  Position,
  useReactFlow,
  useStore,
  useStoreApi,
} from '@xyflow/react';
import { type MouseEvent, useMemo, useRef } from 'react';
import { createPortal } from 'react-dom';
import { useCanvasStore } from '../stores';
import { joinClassNames } from '../widgets';
import type { DrawnEdge } from './drawnEdges';

/** The side of a piece of the canvas whose links are one drawing: the browser skips pieces out of sight. */
const PIECE = 5000;
/** Of an arrow, for each pixel that its line is wide. */
const ARROW = { length: 3, half: 2.4 };
const [USUAL_LINE, LIT_LINE] = [3.5, 8];

interface Drawn {
  edge: DrawnEdge;
  source: InternalNode | undefined;
  target: InternalNode | undefined;
  /** Links of one piece and one look share it. */
  sheet: string;
  line: string;
  arrow: string;
}

/**
 * All links in a few drawings, as they are seen from afar. The graph widget makes a drawing of each, that follows every
 * move of the canvas by itself: with hundreds in sight this is half the work of a move.
 */
export function FarEdges({ edges }: { edges: readonly DrawnEdge[] }) {
  const graph = useStoreApi();
  const { screenToFlowPosition } = useReactFlow();
  // Places and sizes are in the lookup, which tells nobody of its changes.
  useStore((state) => state.nodes);
  const { nodeLookup } = graph.getState();
  const drawn = useRef(new Map<string, Drawn>());
  // The widget's own portal looks for it with every change of its store.
  const page = useStore((state) => state.domNode);
  const place = useMemo(() => page?.querySelector('.react-flow__viewport-portal'), [page]);

  const now = new Map<string, Drawn>();
  const sheets = new Map<string, { className: string; lines: string; arrows: string }>();
  for (const edge of edges) {
    const [source, target] = [nodeLookup.get(edge.source), nodeLookup.get(edge.target)];
    const known = drawn.current.get(edge.id);
    const isSame = known?.edge === edge && known.source === source && known.target === target;
    const link = isSame ? known : drawEdge(edge, source, target);
    now.set(edge.id, link);
    if (!link.line) continue;
    const className = joinClassNames('react-flow__edge', edge.className, edge.selected && 'selected') ?? '';
    const sheet = sheets.get(link.sheet) ?? { className, lines: '', arrows: '' };
    sheet.lines += link.line;
    sheet.arrows += link.arrow;
    sheets.set(link.sheet, sheet);
  }
  drawn.current = now;

  function choose({ clientX, clientY }: MouseEvent) {
    const { x, y } = screenToFlowPosition({ x: clientX, y: clientY });
    const distances = [...drawn.current.values()].map(({ line }) => distanceTo(line, x, y));
    const nearest = distances.indexOf(distances.reduce((least, one) => Math.min(least, one)));
    useCanvasStore
      .getState()
      .choose([], { links: edges.flatMap(({ id }, at) => (at === nearest ? id : [])) });
  }
  if (!place) return null;
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: for keyboards each link has the focus from near
    <svg className="far-edges" role="presentation" tabIndex={-1} onClick={choose}>
      {[...sheets].map(([sheet, { className, lines, arrows }]) => (
        <g key={sheet} className={className}>
          <path className="react-flow__edge-path" d={lines} />
          <path className="far-edges__arrows" d={arrows} />
          <path className="far-edges__room" d={lines} />
        </g>
      ))}
    </svg>,
    place,
  );
}

function drawEdge(edge: DrawnEdge, source?: InternalNode, target?: InternalNode): Drawn {
  const from = placeOf(source, 'source', edge.sourceHandle);
  const to = placeOf(target, 'target', edge.targetHandle);
  if (!from || !to || source?.hidden || target?.hidden) {
    return { edge, source, target, sheet: '', line: '', arrow: '' };
  }
  const [line] = getBezierPath({
    sourceX: from.x,
    sourceY: from.y,
    sourcePosition: from.side,
    targetX: to.x,
    targetY: to.y,
    targetPosition: to.side,
  });
  const piece = [from.x, from.y].map((place) => Math.floor(place / PIECE));
  // Else each step of a drag would have the browser read all lines of the piece anew.
  const isMoving = source?.dragging || target?.dragging || false;
  const isLit = edge.selected || edge.className.includes('highlighted');
  return {
    edge,
    source,
    target,
    sheet: [isMoving ? 'moving' : piece, edge.className, edge.selected].join(' '),
    line,
    arrow: arrowTo(to, isLit ? LIT_LINE : USUAL_LINE),
  };
}

type Place = { x: number; y: number; side: Position };

/** Links end at a right angle to the side of their node. */
function arrowTo({ x, y, side }: Place, line: number): string {
  const [length, half] = [ARROW.length * line, ARROW.half * line];
  const [right, down] = {
    [Position.Left]: [1, 0],
    [Position.Right]: [-1, 0],
    [Position.Top]: [0, 1],
    [Position.Bottom]: [0, -1],
  }[side] as [number, number];
  const [backX, backY] = [x - right * length, y - down * length];
  return `M${backX - down * half},${backY - right * half}L${x},${y}L${backX + down * half},${backY + right * half}z`;
}

/** The middle of the outer side of a handle. */
function placeOf(
  node: InternalNode | undefined,
  end: 'source' | 'target',
  handleId?: string | null,
): Place | undefined {
  const handles = node?.internals.handleBounds?.[end];
  const handle = handleId ? handles?.find(({ id }) => id === handleId) : handles?.[0];
  if (!node || !handle) return undefined;
  const { x, y } = node.internals.positionAbsolute;
  const { position: side, width, height } = handle;
  const across = { [Position.Left]: 0, [Position.Right]: width }[side as string] ?? width / 2;
  const down = { [Position.Top]: 0, [Position.Bottom]: height }[side as string] ?? height / 2;
  return { x: x + handle.x + across, y: y + handle.y + down, side };
}

const STEPS = 24;

/** From a point to a link, as its line is written: two ends, and two points that draw it to their sides. */
function distanceTo(line: string, x: number, y: number): number {
  const [x1, y1, x2, y2, x3, y3, x4, y4] = line
    .split(/[^-.\de]+/)
    .flatMap((part) => (part ? Number(part) : []));
  if (y4 === undefined) return Number.POSITIVE_INFINITY;
  let least = Number.POSITIVE_INFINITY;
  for (let step = 0; step <= STEPS; step++) {
    const [there, here] = [step / STEPS, 1 - step / STEPS];
    const at = (one: number, two: number, three: number, four: number) =>
      here ** 3 * one + 3 * here ** 2 * there * two + 3 * here * there ** 2 * three + there ** 3 * four;
    least = Math.min(least, Math.hypot(at(x1!, x2!, x3!, x4!) - x, at(y1!, y2!, y3!, y4) - y));
  }
  return least;
}
