import { readFile } from 'node:fs/promises';
import {
  type CanvasCount,
  type CanvasValidationIssue,
  countNodes,
  findAddedIssues,
  findNewLines,
  parseCanvasDocument,
} from '../../common/canvas';
import { locateCanvas, withCanvasLock } from '../projects';
import { applyCanvasPatchOperations, type CanvasPatchOperation } from './canvasPatch';
import { loadCanvasRuleContext, saveCanvas } from './canvasPlace';

export type CanvasPatchResult =
  /** `errors` tells of the operations that were skipped; the others are written. */
  | ({ ok: true; operationsApplied: number; errors: string[] } & CanvasCount)
  | { ok: false; reason: string; errors: string[]; validationErrors?: CanvasValidationIssue[] };

/** Changes the stored canvas. It stays as it was when no operation took effect, or when one breaks a canvas rule. */
export function applyCanvasPatch(
  projectId: string,
  operations: CanvasPatchOperation[],
  { episodeId }: { episodeId?: string } = {},
): Promise<CanvasPatchResult> {
  const refuse = (reason: string): CanvasPatchResult => ({ ok: false, reason, errors: [] });
  return withCanvasLock(projectId, async () => {
    const place = await locateCanvas(projectId, episodeId).catch(() => undefined);
    if (!place) return refuse('invalid_project_id');
    const text = await readFile(place.absolutePath, 'utf8').catch(() => undefined);
    if (text === undefined) return refuse('missing_canvas');
    const before = parseCanvasDocument(text);
    if (!before) return refuse('invalid_json');

    const after = structuredClone(before);
    const { applied, errors } = applyCanvasPatchOperations(after, operations);
    if (applied === 0) return { ok: false, reason: errors[0] ?? 'no_operations_applied', errors };

    for (const [nodeId, data] of findNewLines(before, after)) {
      applyCanvasPatchOperations(after, [{ op: 'updateNode', nodeId, data }]);
    }

    const context = await loadCanvasRuleContext(projectId);
    const validationErrors = findAddedIssues(before, after, context);
    if (validationErrors.length > 0) {
      return { ok: false, reason: 'validation_failed', errors, validationErrors };
    }
    const canvas = await saveCanvas(place.absolutePath, after, context);
    return { ok: true, operationsApplied: applied, errors, ...countNodes(canvas) };
  });
}
