import { type CanvasEdge, type CanvasNode, keepList, plainStyle } from '../../common/canvas';
import { isPlainObject } from '../../common/json';
import { isHeardKind } from '../panels';

export type DrawnEdge = CanvasEdge & { className: string };

const drawn = new WeakMap<CanvasEdge, DrawnEdge>();
let last: { edges: CanvasEdge[]; ends: string; shown: DrawnEdge[] } = { edges: [], ends: '', shown: [] };

/**
 * The links with their looks: sound has a colour of its own, and while several nodes are chosen their links are lit.
 * One that looks as before stays the same object, and so does the list: a drag draws only the links that it moves.
 */
export function drawnEdges({
  edges,
  nodes,
}: {
  edges: CanvasEdge[];
  nodes: readonly CanvasNode[];
}): DrawnEdge[] {
  let ends = '';
  let count = 0;
  for (const { id, type, selected } of nodes) {
    if (selected) count += 1;
    if (selected || isHeardKind(type)) ends += `${selected ? '+' : '-'}${id}\n`;
  }
  if (edges === last.edges && ends === last.ends) return last.shown;

  const chosen = new Set(count > 1 ? nodes.flatMap(({ id, selected }) => (selected ? id : [])) : []);
  const heard = new Set(nodes.flatMap(({ id, type }) => (isHeardKind(type) ? id : [])));
  const now = edges.map((edge) => {
    const { source, target } = edge;
    const className = [
      (heard.has(source) || heard.has(target)) && 'react-flow__edge--heard',
      (chosen.has(source) || chosen.has(target)) && 'highlighted',
    ]
      .filter(Boolean)
      .join(' ');
    const known = drawn.get(edge);
    if (known?.className === className) return known;
    const { markerEnd } = edge;
    const looks = {
      ...edge,
      className,
      markerEnd: isPlainObject(markerEnd) ? plainStyle(markerEnd) : markerEnd,
    };
    drawn.set(edge, looks);
    return looks;
  });
  last = { edges, ends, shown: keepList(last.shown, now) };
  return last.shown;
}
