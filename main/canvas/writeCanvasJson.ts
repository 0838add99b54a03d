import {
  appendToCanvasDocument,
  type CanvasValidationIssue,
  type CanvasWrite,
  findAddedIssues,
  mergeCanvasDocument,
  parseCanvasDocument,
} from '../../common/canvas';
import { readTextIfThere } from '../../platform/files';
import { locateCanvas, withCanvasLock } from '../projects';
import { loadCanvasRuleContext, saveCanvas } from './canvasPlace';

const EMPTY = { nodes: [], edges: [] };
const BROKEN = 'canvas.json 无法解析，未写入：先用 repair_json_file 修复；确定要重建时用 mode "replace"。';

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
    const text = (await readTextIfThere(place.absolutePath)) ?? '';
    const existing = parseCanvasDocument(text);
    // A missing bracket must not cost all that stands there.
    if (!existing && text.trim() && mode === 'append') return { success: false, message: BROKEN };
    const merged =
      mode === 'replace'
        ? { ok: true as const, doc: mergeCanvasDocument(existing, write) }
        : appendToCanvasDocument(existing, write);
    if (!merged.ok) return { success: false, message: 'merge_conflict', errors: merged.errors };

    const context = await loadCanvasRuleContext(projectId);
    const before = mode === 'append' && existing ? existing : EMPTY;
    const errors = findAddedIssues(before, merged.doc, context);
    if (errors.length > 0) return { success: false, message: 'canvas_semantic_invalid', errors };

    const { nodes, edges } = await saveCanvas(place.absolutePath, merged.doc, context);
    const message = `已写入 canvas.json（${nodes.length} nodes, ${edges.length} edges）`;
    return { success: true, message, nodeCount: nodes.length, edgeCount: edges.length };
  });
}
