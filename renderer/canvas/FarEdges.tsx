import {
  getBezierPath,
  type InternalNode,
  Position,
  useReactFlow,
  useStore,
  useStoreApi,
} from '@xyflow/react';
import { type MouseEvent, memo, useMemo, useRef } from 'react';
import { createPortal } from 'react-dom';
import { keepList } from '../../common/canvas';
import { useCanvasStore } from '../stores';
import { joinClassNames } from '../widgets';
import type { DrawnEdge } from './drawnEdges';
import { FarGround } from './FarGround';

/** The side of a piece of the canvas whose links are one drawing: the browser skips pieces out of sight. */
const PIECE = 5000;
/** Arrow heads for a line as wide, drawn from their tip: links end at a right angle to the side of their node. */
const headsOf = (line: number): Record<Position, string> => {
  const [length, half] = [3 * line, 2.4 * line];
  return {
    [Position.Left]: `l${-length},${-half}v${2 * half}z`,
    [Position.Right]: `l${length},${-half}v${2 * half}z`,
    [Position.Top]: `l${-half},${-length}h${2 * half}z`,
    [Position.Bottom]: `l${-half},${length}h${2 * half}z`,
  };
};
const [USUAL_HEADS, LIT_HEADS] = [headsOf(3.5), headsOf(8)];

interface Drawn {
  edge: DrawnEdge;
  source: InternalNode | undefined;
  target: InternalNode | undefined;
  /** Links of one piece and one look share it. */
  sheet: string;
  from?: Place;
  to?: Place;
  line: string;
  arrow: string;
}

/**
 * All links in a few drawings, as they are seen from afar. The graph widget makes a drawing of each, that follows every
 * move of the canvas by itself: with hundreds in sight this is half the work of a move.
 */
export const FarEdges = memo(function FarEdges({ edges }: { edges: readonly DrawnEdge[] }) {
  const graph = useStoreApi();
  const { screenToFlowPosition } = useReactFlow();
  // Places and sizes are in the lookup, which tells nobody of its changes.
  useStore((state) => state.nodes);
  const { nodeLookup } = graph.getState();
  const drawn = useRef<Drawn[]>([]);
  const shown = useRef(new Map<string, Drawn[]>());
  // The widget's own portal looks for it with every change of its store.
  const page = useStore((state) => state.domNode);
  const place = useMemo(() => page?.querySelector('.react-flow__viewport-portal'), [page]);

  drawn.current = edges.map((edge, at) => {
    const source = nodeLookup.get(edge.source);
    const target = nodeLookup.get(edge.target);
    const known = drawn.current[at];
    const isSame = known?.edge === edge && known.source === source && known.target === target;
    return isSame ? known : drawEdge(edge, source, target, known);
  });
  const sheets = new Map<string, Drawn[]>();
  for (const link of drawn.current) {
    if (!link.line) continue;
    const sheet = sheets.get(link.sheet);
    if (sheet) sheet.push(link);
    else sheets.set(link.sheet, [link]);
  }
  for (const [name, links] of sheets) sheets.set(name, keepList(shown.current.get(name) ?? [], links));
  shown.current = sheets;

  function choose({ clientX, clientY }: MouseEvent) {
    const { x, y } = screenToFlowPosition({ x: clientX, y: clientY });
    const distances = drawn.current.map(({ line }) => distanceTo(line, x, y));
    const nearest = distances.indexOf(distances.reduce((least, one) => Math.min(least, one)));
    useCanvasStore
      .getState()
      .choose([], { links: edges.flatMap(({ id }, at) => (at === nearest ? id : [])) });
  }
  if (!place) return null;
  return createPortal(
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: for keyboards each link has the focus from near */}
      <svg className="far-edges" role="presentation" tabIndex={-1} onClick={choose}>
        {[...sheets].map(([name, links]) => (
          <Sheet key={name} links={links} />
        ))}
      </svg>
      <FarGround />
    </>,
    place,
  );
});

/** Drawn anew only for other links: of a thousand even to compare their lines takes time. */
const Sheet = memo(function Sheet({ links }: { links: readonly Drawn[] }) {
  const { className, selected } = links[0]!.edge;
  const lines = links.map(({ line }) => line).join('');
  return (
    <g className={joinClassNames('react-flow__edge', className, selected && 'selected')}>
      <path className="react-flow__edge-path" d={lines} />
      <path className="far-edges__arrows" d={links.map(({ arrow }) => arrow).join('')} />
      <path className="far-edges__room" d={lines} />
    </g>
  );
});

/** `known` is how it was drawn before: a node that is chosen does not move its links. */
function drawEdge(edge: DrawnEdge, source?: InternalNode, target?: InternalNode, known?: Drawn): Drawn {
  const from = placeOf(source, 'source', edge.sourceHandle);
  const to = placeOf(target, 'target', edge.targetHandle);
  if (!from || !to || source?.hidden || target?.hidden) {
    return { edge, source, target, sheet: '', line: '', arrow: '' };
  }
  const isThere = isSamePlace(known?.from, from) && isSamePlace(known?.to, to);
  const piece = [from.x, from.y].map((place) => Math.floor(place / PIECE));
  // Else each step of a drag would have the browser read all lines of the piece anew.
  const isMoving = source?.dragging || target?.dragging || false;
  const isLit = edge.selected || edge.className.includes('highlighted');
  return {
    edge,
    source,
    target,
    sheet: [isMoving ? 'moving' : piece, edge.className, edge.selected].join(' '),
    from,
    to,
    line: isThere ? known!.line : lineBetween(from, to),
    arrow: `M${to.x},${to.y}${(isLit ? LIT_HEADS : USUAL_HEADS)[to.side]}`,
  };
}

type Place = { x: number; y: number; side: Position };

const isSamePlace = (one: Place | undefined, other: Place) =>
  one?.x === other.x && one.y === other.y && one.side === other.side;

function lineBetween(from: Place, to: Place): string {
  const [line] = getBezierPath({
    sourceX: from.x,
    sourceY: from.y,
    sourcePosition: from.side,
    targetX: to.x,
    targetY: to.y,
    targetPosition: to.side,
  });
  return line;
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
