import {
  type Canvas,
  followShots,
  inOrder,
  isNodeOf,
  mapNodes,
  markUnused,
  patchNodes,
  rememberRemoved,
  VOICE_TYPES,
  withoutRemovedRows,
} from '../../../common/canvas';
import {
  newStoryboardShotId,
  normalizeStoryboardShot,
  type StoryboardShot,
} from '../../../common/storyboard';
import { useCanvasStore } from '../../stores';
import { followTyping } from './followTyping';

export function addShot(nodeId: string): void {
  changeShots(nodeId, (shots) => {
    const shot = normalizeStoryboardShot(
      { shotNumber: shots.length + 1 },
      { nodeId: 'storyboard-node', index: shots.length },
    );
    // After a deletion the numbers have moved up while the ids stayed.
    const isTaken = shots.some(({ id }) => id === shot.id);
    return [...shots, isTaken ? { ...shot, id: newStoryboardShotId() } : shot];
  });
}

/** With the links that left its row. What was made for it stays, and says that no film uses it. */
export function deleteShot(nodeId: string, shotId: string): void {
  useCanvasStore
    .getState()
    .editWithUndo((canvas) =>
      withShots(canvas, nodeId, (shots) => inOrder(shots.filter(({ id }) => id !== shotId))),
    );
}

/** A column that the user has added. The shots keep what they hold under its key. */
export function removeColumn(nodeId: string, key: string): void {
  useCanvasStore.getState().editWithUndo(({ nodes, edges }) => ({
    nodes: mapNodes(nodes, (node) => {
      if (node.id !== nodeId || !isNodeOf(node, 'storyboard')) return node;
      const { [key]: _gone, ...widths } = node.data.columnWidths ?? {};
      const customColumns = node.data.customColumns.filter((column) => column.key !== key);
      const columnWidths = Object.keys(widths).length > 0 ? widths : undefined;
      return { ...node, data: { ...node.data, customColumns, columnWidths } };
    }),
    edges,
  }));
}

export function changeShots(nodeId: string, change: ChangeShots): void {
  useCanvasStore.getState().editCanvas((canvas) => withShots(canvas, nodeId, change));
}

type ChangeShots = (shots: StoryboardShot[]) => StoryboardShot[];

/** Links that left a row which is gone go too, and what says the same as a shot follows it. */
function withShots({ nodes, edges }: Canvas, nodeId: string, change: ChangeShots): Canvas {
  const node = nodes.find(({ id }) => id === nodeId);
  if (!isNodeOf(node, 'storyboard')) return { nodes, edges };
  const board = { ...node, data: { ...node.data, shots: change(node.data.shots) } };
  const changed = mapNodes(nodes, (other) => (other === node ? board : other));
  const before = { nodes: nodes.filter((one) => one === node || VOICE_TYPES.includes(one.type)), edges };
  const shown = patchNodes(changed, followShots(before, { nodes: changed, edges }));
  const followed = followTyping(before, board, shown);
  const after = { nodes: followed, edges: withoutRemovedRows(edges, before, { nodes: [board] }) };
  const marked = patchNodes(followed, markUnused(before, after));
  return { ...after, nodes: patchNodes(marked, rememberRemoved(before, after)) };
}
