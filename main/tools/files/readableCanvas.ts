import { parseCanvasDocument } from '../../../common/canvas';
import { isPlainObject } from '../../../common/json';

/** What the writing tools add to each node and link by themselves. */
const ADDED = ['style', 'sourcePosition', 'targetPosition', 'markerEnd'];
/** What nodes remember of their orders. */
const OF_ORDERS = ['orderedFrom', 'madeFrom', 'madeBy'];

/**
 * A canvas as agents read it, half as long as its file: without indentation, and without what nobody needs to know. They
 * never change it as a text. One that is broken stays as it is.
 */
export function readableCanvas(text: string): string {
  const canvas = parseCanvasDocument(text);
  if (!canvas) return text;
  const without = (item: Record<string, unknown>, keys: string[]) =>
    Object.fromEntries(Object.entries(item).filter(([key]) => !keys.includes(key)));
  const shorten = (item: unknown) => {
    if (!isPlainObject(item)) return item;
    const { data, ...rest } = without(item, ADDED);
    return isPlainObject(data) ? { ...rest, data: without(data, OF_ORDERS) } : { ...rest, data };
  };
  const { nodes, edges } = canvas;
  return JSON.stringify({ nodes: nodes.map(shorten), edges: edges.map(shorten) });
}
