import type { CanvasNode } from '../CanvasDocument';
import type { Canvas } from '../canvasText';
import {
  dissolveSingleMemberGroups,
  orderGroupsFirst,
  refreshGroupChildCounts,
  repairGroupLinks,
} from '../groups/editGroups';
import { rememberRemovedMedia } from '../media/removedMedia';
import { patchNodes } from './boxes';

/** The canvas without these nodes, the members of groups among them, and all of their links; and the nodes that went. */
export function deleteNodes(
  { nodes, edges }: Canvas,
  ids: readonly string[],
): { canvas: Canvas; deleted: CanvasNode[] } {
  const wanted = new Set(ids);
  const goes = ({ id, parentId }: CanvasNode) =>
    wanted.has(id) || (parentId !== undefined && wanted.has(parentId));
  const staying = nodes.filter((node) => !goes(node));
  // A group of one dissolves, and one of none goes.
  const grouped = repairGroupLinks(dissolveSingleMemberGroups(staying));
  const remaining = orderGroupsFirst(refreshGroupChildCounts(grouped));
  const left = new Set(remaining.map(({ id }) => id));
  const removed = rememberRemovedMedia({ nodes, edges }, { nodes: remaining });
  return {
    canvas: {
      nodes: patchNodes(remaining, removed),
      edges: edges.filter(({ source, target }) => left.has(source) && left.has(target)),
    },
    deleted: nodes.filter(goes),
  };
}
