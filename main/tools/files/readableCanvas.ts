import { parseCanvasDocument } from '../../../common/canvas';
import { isPlainObject } from '../../../common/json';

/** What the writing tools add to each node and link by themselves. */
const ADDED = ['style', 'sourcePosition', 'targetPosition', 'markerEnd'];

/**
 * A canvas as agents read it, half as long as its file: without indentation, and without what nobody needs to know. They
 * never change it as a text. One that is broken stays as it is.
 */
export function readableCanvas(text: string): string {
  const canvas = parseCanvasDocument(text);
  if (!canvas) return text;
  const shorten = (item: unknown) =>
    isPlainObject(item)
      ? Object.fromEntries(Object.entries(item).filter(([key]) => !ADDED.includes(key)))
      : item;
  const { nodes, edges } = canvas;
  return JSON.stringify({ nodes: nodes.map(shorten), edges: edges.map(shorten) });
}
