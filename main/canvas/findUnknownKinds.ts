/*
 * Reports nodes whose type is unknown, unless the same node already had that type before the
 * change.
 */
import {
  CANVAS_NODE_TYPES,
  type CanvasEnvelope,
  type CanvasValidationIssue,
  collectCanvasNodes,
  isCanvasNodeType,
} from '../../common/canvas';

/**
 * "AI-Image" and "ai image" both become "aiimage", as "aiImage" does.
 */
const plain = (type: string) => type.toLowerCase().replace(/[^a-z]/g, '');

/** New nodes of a kind that does not exist. They would lie on the canvas as texts, and never be made. */
export function findUnknownKinds(before: CanvasEnvelope, after: CanvasEnvelope): CanvasValidationIssue[] {
  // Keyed by type and id together: a node that moves from one unknown type to another is still
  // reported.
  const known = new Set(collectCanvasNodes(before.nodes).map(({ id, type }) => `${type} ${id}`));
  return collectCanvasNodes(after.nodes).flatMap(({ id, type }): CanvasValidationIssue[] => {
    if (type === undefined || isCanvasNodeType(type) || known.has(`${type} ${id}`)) return [];
    const meant = plain(type);
    // An equal name wins over a partial one. A type without Latin letters leaves an empty string,
    // which every name includes, hence the check of "meant".
    const nearest =
      CANVAS_NODE_TYPES.find((kind) => plain(kind) === meant) ??
      CANVAS_NODE_TYPES.find((kind) => meant && (plain(kind).includes(meant) || meant.includes(plain(kind))));
    return [
      {
        path: `nodes[${id}].type`,
        code: 'schema_mismatch',
        message: `there is no node type "${type}"`,
        suggestion: nearest ? `use "${nearest}"` : `use one of ${CANVAS_NODE_TYPES.join(', ')}`,
      },
    ];
  });
}
