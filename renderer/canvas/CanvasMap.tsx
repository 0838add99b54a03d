/*
 * Draws an overview of the canvas as one SVG in the canvas's own coordinates, so that only its
 * `viewBox` has to fit nodes and view into the fixed size. Node shapes are rebuilt once the nodes
 * have come to rest, while the mask around the visible part follows each change of the transform.
 * Pointer and wheel write back to the graph's viewport, and the new transform then redraws the
 * mask.
 */
import { Panel, type ReactFlowState, useReactFlow, useStore, useStoreApi } from '@xyflow/react';
import { memo, type PointerEvent, useEffect, useMemo, useRef, useState } from 'react';
import type { CanvasNode } from '../../common/canvas';
import { useTranslation } from '../language';
import { type Box, boxOf } from './openingViewport';

const WIDTH = 184;
const HEIGHT = 112;

/**
 * All nodes, small, and the part of them in sight: dragged it moves the view, the wheel zooms. One path for all nodes of
 * a colour: the graph widget's own map has each of them listen to every move of the canvas.
 */
export const CanvasMap = memo(function CanvasMap() {
  const { t } = useTranslation();
  const graph = useStoreApi();
  const { getViewport, setViewport, zoomTo } = useReactFlow();
  const nodes = useResting(useStore((state) => state.nodes));
  const [x, y, zoom] = useStore((state) => state.transform);
  // The transform is in screen pixels, the map in canvas units: an x of -200 at zoom 2 means that
  // the view begins at 100.
  const view = {
    x: -x / zoom,
    y: -y / zoom,
    width: useStore((state) => state.width) / zoom,
    height: useStore((state) => state.height) / zoom,
  };
  // The widget fills in places and sizes in the same moment in which its nodes change.
  const { bounds, shapes } = useMemo(() => nodes && drawNodes(graph.getState().nodeLookup), [nodes, graph]);

  const shown = bounds ? around(bounds, view) : view;
  // Canvas units per pixel of the map, by the tighter side, with a pixel kept free at each edge.
  // For 1820 by 550 units that is max(10, 5) = 10; the map then spans 1840 by 1120, and half of
  // the surplus, 10 and 285, goes before the content to centre it.
  const scale = Math.max(shown.width / (WIDTH - 2), shown.height / (HEIGHT - 2));
  const left = shown.x - (WIDTH * scale - shown.width) / 2;
  const top = shown.y - (HEIGHT * scale - shown.height) / 2;

  const svg = useRef<SVGSVGElement>(null);
  useEffect(() => {
    const turn = (event: WheelEvent) => {
      // Else it zooms the page.
      event.preventDefault();
      event.stopPropagation();
      // Exponential, so that equal turns out and in cancel out. A `deltaY` of 100 pixels gives 2
      // to the power of -0.2, about 0.87 times the zoom; mode 1 counts lines, hence the larger
      // factor.
      void zoomTo(getViewport().zoom * 2 ** (-event.deltaY * (event.deltaMode === 1 ? 0.05 : 0.002)));
    };
    const element = svg.current!;
    // Attached by hand, because `preventDefault` has no effect in a passive listener.
    element.addEventListener('wheel', turn, { passive: false });
    return () => element.removeEventListener('wheel', turn);
  }, [getViewport, zoomTo]);

  const from = useRef({ x: 0, y: 0 });
  function press({ currentTarget, pointerId, clientX, clientY }: PointerEvent) {
    // Keeps the moves coming when the pointer leaves the small map during a drag.
    currentTarget.setPointerCapture(pointerId);
    from.current = { x: clientX, y: clientY };
  }
  function drag({ buttons, clientX, clientY }: PointerEvent) {
    if (buttons !== 1) return;
    const now = getViewport();
    // From map pixels to screen pixels: at scale 10 and zoom 0.5, 10 pixels to the right lower the
    // viewport's x by 50, which moves the view 100 units right.
    const step = scale * now.zoom;
    void setViewport({
      ...now,
      x: now.x - (clientX - from.current.x) * step,
      y: now.y - (clientY - from.current.y) * step,
    });
    from.current = { x: clientX, y: clientY };
  }

  return (
    <Panel position="bottom-right" className="react-flow__minimap">
      <svg
        ref={svg}
        width={WIDTH}
        height={HEIGHT}
        viewBox={`${left} ${top} ${WIDTH * scale} ${HEIGHT * scale}`}
        role="img"
        aria-label={t('canvas.minimap')}
        onPointerDown={press}
        onPointerMove={drag}
      >
        {shapes}
        <path
          className="canvas-map__mask"
          fillRule="evenodd"
          d={`${rect({ x: left - scale, y: top - scale, width: (WIDTH + 2) * scale, height: (HEIGHT + 2) * scale })}${rect(view)}`}
        />
      </svg>
    </Panel>
  );
});

const RESTING_MS = 120;

/** What has not changed for a moment: while nodes are dragged, all frames are for them. */
function useResting<Value>(value: Value): Value {
  const [resting, setResting] = useState(value);
  useEffect(() => {
    // Each change cancels the timer before it, so a value gets through only after 120 ms without
    // another.
    const timer = setTimeout(() => setResting(value), RESTING_MS);
    return () => clearTimeout(timer);
  }, [value]);
  return resting;
}

const rect = ({ x, y, width, height }: Box) => `M${x} ${y}h${width}v${height}h${-width}z`;

function around(one: Box, other: Box): Box {
  const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)];
  const width = Math.max(one.x + one.width, other.x + other.width) - x;
  const height = Math.max(one.y + one.height, other.y + other.height) - y;
  return { x, y, width, height };
}

function drawNodes(nodes: ReactFlowState['nodeLookup']) {
  let bounds: Box | undefined;
  // The order of the keys is the order of drawing: groups lie at the bottom, chosen nodes on top.
  const paths = { group: '', made: '', other: '', chosen: '' };
  for (const node of nodes.values()) {
    if (node.hidden) continue;
    // The absolute position is spread last and wins, since a node inside a group has its own
    // position relative to that group.
    const box = { ...boxOf(node as CanvasNode), ...node.internals.positionAbsolute };
    bounds = bounds ? around(bounds, box) : box;
    paths[lookOf(node)] += rect(box);
  }
  const shapes = Object.entries(paths).map(([look, path]) => (
    <path key={look} className={`canvas-map__${look}`} d={path} />
  ));
  return { bounds, shapes };
}

function lookOf({ type = '', selected }: { type?: string; selected?: boolean }) {
  if (selected) return 'chosen';
  if (type === 'nodeGroup') return 'group';
  return /^(ai|digitalHuman|ltxDirector|quorvelStudio)/.test(type) ? 'made' : 'other';
}
