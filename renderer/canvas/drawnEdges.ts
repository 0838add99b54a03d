import { type CanvasEdge, type CanvasNode, keepList } from '../../common/canvas';
import { isHeardKind } from '../panels';

type DrawnEdge = CanvasEdge & { className: string };

const drawn = new WeakMap<CanvasEdge, DrawnEdge>();

/**
 * The links with their looks: sound has a colour of its own, and while several nodes are chosen their links are lit.
 * One that looks as before stays the same object, and so does the list.
 */
export function drawnEdges(
  edges: CanvasEdge[],
  nodes: readonly CanvasNode[],
  before: DrawnEdge[],
): DrawnEdge[] {
  const chosen = new Set<string>();
  const heard = new Set<string>();
  for (const { id, type, selected } of nodes) {
    if (selected) chosen.add(id);
    if (isHeardKind(type)) heard.add(id);
  }
  const isLit = chosen.size > 1;
  const now = edges.map((edge) => {
    const { source, target } = edge;
    const className = [
      (heard.has(source) || heard.has(target)) && 'react-flow__edge--heard',
      isLit && (chosen.has(source) || chosen.has(target)) && 'highlighted',
    ]
      .filter(Boolean)
      .join(' ');
    const known = drawn.get(edge);
    if (known?.className === className) return known;
    const looks = { ...edge, className };
    drawn.set(edge, looks);
    return looks;
  });
  return keepList(before, now);
}
