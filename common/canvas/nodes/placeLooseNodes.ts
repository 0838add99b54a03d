import { isPlainObject } from '../../json';
import type { CanvasDocument, CanvasEnvelope, CanvasRuleContext } from '../CanvasDocument';
import { normalizeCanvasDocument } from '../CanvasDocument';
import { boundsOf, COMPONENT_GAP, treeLayout, withSize } from '../layout/simpleLayouts';

const hasPlace = ({ position }: Record<string, unknown>) =>
  isPlainObject(position) && Number.isFinite(position.x) && Number.isFinite(position.y);

/**
 * A canvas in normal form, with a place for each node that was given none: to the left of the others and of the origin,
 * where no plan is laid out. In a group the corner is free.
 */
export function placeLooseNodes(document: CanvasEnvelope, context?: CanvasRuleContext): CanvasDocument {
  const isLoose = new Set(
    document.nodes.flatMap((node) =>
      isPlainObject(node) && node.parentId === undefined && !hasPlace(node) ? [node.id] : [],
    ),
  );
  const canvas = normalizeCanvasDocument(document, context);
  if (isLoose.size === 0) return canvas;
  const outside = canvas.nodes.filter(({ parentId }) => parentId === undefined);
  const loose = outside
    .filter(({ id }) => isLoose.has(id))
    .map((node) => ({ ...node, position: { x: 0, y: 0 } }));
  const others = outside.filter(({ id }) => !isLoose.has(id));
  const left = Math.min(0, ...others.map(({ position }) => position.x));
  const placed = treeLayout(loose, canvas.edges, { x: 0, y: 0, width: 0, height: 0 });
  const sizes = new Map(loose.map((node) => [node.id, withSize(node)]));
  const { width } = boundsOf(placed.map((node) => ({ ...sizes.get(node.id)!, ...node })));
  const places = new Map(
    placed.map(({ id, position: { x, y } }) => [id, { x: x + left - COMPONENT_GAP - width, y }]),
  );
  const nodes = canvas.nodes.map((node) => ({ ...node, position: places.get(node.id) ?? node.position }));
  return { ...canvas, nodes };
}
