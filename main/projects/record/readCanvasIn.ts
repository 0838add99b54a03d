import { type Canvas, readOpenCanvas } from '../../../common/canvas';
import { readInWorkspace } from './readInWorkspace';

/** The canvas in the folder of a project or an episode, as a window opens it; empty when it is missing or broken. */
export async function readCanvasIn(workspace: string): Promise<Canvas> {
  try {
    const text = await readInWorkspace(workspace, 'canvas.json');
    if (text) return readOpenCanvas(text);
  } catch {
    // Whoever opens it is told.
  }
  return { nodes: [], edges: [] };
}
