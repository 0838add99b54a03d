import {
  appendToCanvasDocument,
  type CanvasValidationIssue,
  type CanvasWrite,
  findAddedIssues,
  mergeCanvasDocument,
} from '../../common/canvas';
import { withCanvasLock } from '../projects';
import { loadCanvasRuleContext, locateCanvas, readCanvas, saveCanvas } from './canvasPlace';

const EMPTY = { nodes: [], edges: [] };

export interface CanvasWriteRequest extends CanvasWrite {
  /** "append" when absent. */
  mode?: 'append' | 'replace';
  episodeId?: string;
}

export type CanvasWriteResult =
  | { success: true; message: string; nodeCount: number; edgeCount: number }
  | { success: false; message: string; errors?: CanvasValidationIssue[] };

/** Adds nodes and edges to the stored canvas, or puts them in place of the old ones. A refused write changes nothing. */
export function writeCanvasJson(projectId: string, request: CanvasWriteRequest): Promise<CanvasWriteResult> {
  const { mode = 'append', episodeId, ...write } = request;
  return withCanvasLock(projectId, async () => {
    const place = await locateCanvas(projectId, episodeId).catch(() => undefined);
    if (!place) return { success: false, message: 'invalid_project_id' };
    const existing = await readCanvas(place.path);
    const merged =
      mode === 'replace'
        ? { ok: true as const, doc: mergeCanvasDocument(existing, write) }
        : appendToCanvasDocument(existing, write);
    if (!merged.ok) return { success: false, message: 'merge_conflict', errors: merged.errors };

    const context = await loadCanvasRuleContext(projectId);
    const before = mode === 'append' && existing ? existing : EMPTY;
    const errors = findAddedIssues(before, merged.doc, context);
    if (errors.length > 0) return { success: false, message: 'canvas_semantic_invalid', errors };

    const { nodes, edges } = await saveCanvas(place.path, merged.doc, context);
    const message = `已写入 canvas.json（${nodes.length} nodes, ${edges.length} edges）`;
    return { success: true, message, nodeCount: nodes.length, edgeCount: edges.length };
  });
}
