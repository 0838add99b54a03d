import { type Canvas, findNewLines, isNodeOf, mapNodes, patchData } from '../../../common/canvas';
import {
  newStoryboardShotId,
  normalizeStoryboardShot,
  type StoryboardShot,
} from '../../../common/storyboard';
import { useCanvasStore } from '../../stores';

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

/** With the links that left its row. */
export function deleteShot(nodeId: string, shotId: string): void {
  useCanvasStore
    .getState()
    .editWithUndo((canvas) =>
      withShots(canvas, nodeId, (shots) =>
        shots.filter(({ id }) => id !== shotId).map((shot, index) => ({ ...shot, shotNumber: index + 1 })),
      ),
    );
}

export function changeShots(nodeId: string, change: ChangeShots): void {
  useCanvasStore.getState().editCanvas((canvas) => withShots(canvas, nodeId, change));
}

type ChangeShots = (shots: StoryboardShot[]) => StoryboardShot[];

/** Links that left a row which is gone go too, and a voice that spoke a line follows it. */
function withShots({ nodes, edges }: Canvas, nodeId: string, change: ChangeShots): Canvas {
  const node = nodes.find(({ id }) => id === nodeId);
  if (!isNodeOf(node, 'storyboard')) return { nodes, edges };
  const shots = change(node.data.shots);
  const gone = new Set(
    node.data.shots.filter((shot) => shots.every(({ id }) => id !== shot.id)).map(({ id }) => `shot-${id}`),
  );
  const changed = mapNodes(nodes, (other) =>
    other === node ? { ...node, data: { ...node.data, shots } } : other,
  );
  const lines = findNewLines({ nodes: [node], edges }, { nodes: changed, edges });
  return {
    nodes:
      lines.size === 0 ? changed : mapNodes(changed, (other) => patchData(other, lines.get(other.id) ?? {})),
    edges:
      gone.size === 0
        ? edges
        : edges.filter(({ source, sourceHandle }) => source !== nodeId || !gone.has(sourceHandle ?? '')),
  };
}
