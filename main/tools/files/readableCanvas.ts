import { findUnused, parseCanvasDocument, REMEMBERED_FIELDS } from '../../../common/canvas';
import { isPlainObject } from '../../../common/json';

/** What the writing tools add to each node and link by themselves. */
const ADDED = ['style', 'sourcePosition', 'targetPosition', 'markerEnd'];

/**
 * A canvas as agents read it, half as long as its file: without indentation, and without what nobody needs to know. They
 * never change it as a text. What no film uses any more says so. One that is broken stays as it is.
 */
export function readableCanvas(text: string): string {
  const canvas = parseCanvasDocument(text);
  if (!canvas) return text;
  const without = (item: Record<string, unknown>, keys: readonly string[]) =>
    Object.fromEntries(Object.entries(item).filter(([key]) => !keys.includes(key)));
  const unused = findUnused(canvas);
  const shorten = (item: unknown) => {
    if (!isPlainObject(item)) return item;
    const { data, ...rest } = without(item, ADDED);
    const mark = unused.has(String(rest.id)) && { unused: true };
    return { ...rest, ...mark, data: isPlainObject(data) ? without(data, REMEMBERED_FIELDS) : data };
  };
  const { nodes, edges } = canvas;
  return JSON.stringify({ nodes: nodes.map(shorten), edges: edges.map(shorten) });
}
