import { type CanvasNode, parseCanvasDocument } from '../../../common/canvas';
import { readRegularText, writeJsonAtomic } from '../../../platform/files';
import { locateCanvas } from '../record/placeFiles';
import { withCanvasLock } from './changeFiles';

/**
 * Changes one node of a stored canvas. `change` answers nothing for a node that it is not meant for. Answers
 * whether the canvas was changed: it may be gone, unreadable, or without the node by now.
 */
export async function changeCanvasNode(
  place: { projectId: string; episodeId?: string; nodeId: string },
  change: (node: CanvasNode) => CanvasNode | undefined,
): Promise<boolean> {
  const { projectId, episodeId, nodeId } = place;
  return withCanvasLock(projectId, async () => {
    // Under the lock too: finding the place takes a moment, and of two results the later call's must stay.
    const canvasFile = await locateCanvas(projectId, episodeId).catch((error) => {
      console.warn('[canvas-patch] unsafe projectId:', projectId, error);
    });
    if (!canvasFile) return false;
    const path = canvasFile.absolutePath;
    const text = await readRegularText(path).catch(() => undefined);
    if (text === undefined) {
      console.warn('[canvas-patch] canvas.json missing:', projectId);
      return false;
    }
    const canvas = parseCanvasDocument(text);
    if (!canvas) {
      console.error('[canvas-patch] invalid JSON:', projectId);
      return false;
    }
    const nodes = canvas.nodes as (CanvasNode | null)[];
    const index = nodes.findIndex((node) => node?.id === nodeId);
    const changed = nodes[index] && change(nodes[index]);
    if (!changed) return false;
    await writeJsonAtomic(path, { ...canvas, nodes: nodes.with(index, changed) });
    return true;
  });
}
