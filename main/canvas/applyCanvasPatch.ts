import {
  type CanvasCount,
  type CanvasValidationIssue,
  collectCanvasNodes,
  countNodes,
  findAddedIssues,
  findSameVoices,
  followPictures,
  followShots,
  keepUserWords,
  markUnused,
  parseCanvasDocument,
  placeLooseNodes,
  rememberWords,
  resolveNames,
  type WordChange,
  withoutRemovedRows,
} from '../../common/canvas';
import { isPlainObject } from '../../common/json';
import { readRegularText } from '../../platform/files';
import { locateCanvas, withCanvasLock } from '../projects';
import { readAgentWords, writeAgentWords } from './AgentWordsFile';
import { applyCanvasPatchOperations, type CanvasPatchOperation } from './canvasPatch';
import { loadCanvasRuleContext, saveCanvas } from './canvasPlace';
import { fillFromPlan, planFilesOf } from './fillFromPlan';

export type CanvasPatchResult =
  /** `errors` tells of the operations that were skipped; the others are written. */
  | ({ ok: true; operationsApplied: number; errors: string[]; kept: WordChange[] } & CanvasCount)
  | { ok: false; reason: string; errors: string[]; validationErrors?: CanvasValidationIssue[] };

/**
 * Changes the stored canvas. It stays as it was when no operation took effect, or when one breaks a canvas rule. What the
 * user has put in other words stays, too, except in the nodes that `replaced` names; `kept` tells of it.
 */
export function applyCanvasPatch(
  projectId: string,
  operations: CanvasPatchOperation[],
  { episodeId, replaced }: { episodeId?: string; replaced?: readonly string[] } = {},
): Promise<CanvasPatchResult> {
  const refuse = (reason: string): CanvasPatchResult => ({ ok: false, reason, errors: [] });
  return withCanvasLock(projectId, async () => {
    const place = await locateCanvas(projectId, episodeId).catch(() => undefined);
    if (!place) return refuse('invalid_project_id');
    const text = await readRegularText(place.absolutePath).catch(() => undefined);
    if (text === undefined) return refuse('missing_canvas');
    const before = parseCanvasDocument(text);
    if (!before) return refuse('invalid_json');

    const after = structuredClone(before);
    const { applied, errors } = applyCanvasPatchOperations(after, operations);
    if (applied === 0) return { ok: false, reason: errors[0] ?? 'no_operations_applied', errors };
    const old = new Set(collectCanvasNodes(before.nodes).map(({ id }) => id));
    const added = after.nodes.filter((node) => isPlainObject(node) && !old.has(String(node.id)));
    if (added.length > 0) {
      after.nodes = (await fillFromPlan(after, added, planFilesOf(projectId, episodeId))).nodes;
    }
    Object.assign(after, resolveNames(after, projectId));

    const known = await readAgentWords(place.absolutePath);
    const { nodes, kept } = known
      ? keepUserWords(known, before.nodes, after.nodes, replaced)
      : { nodes: after.nodes, kept: [] };
    after.nodes = nodes;
    after.edges = withoutRemovedRows(after.edges, before, after);
    for (const find of [followShots, followPictures, markUnused, findSameVoices]) {
      for (const [nodeId, data] of find(before, after)) {
        applyCanvasPatchOperations(after, [{ op: 'updateNode', nodeId, data }]);
      }
    }

    const context = await loadCanvasRuleContext(projectId);
    const validationErrors = findAddedIssues(before, after, context);
    if (validationErrors.length > 0) {
      return { ok: false, reason: 'validation_failed', errors, validationErrors };
    }
    const canvas = await saveCanvas(place.absolutePath, placeLooseNodes(after, context), context);
    await writeAgentWords(place.absolutePath, rememberWords(known, before.nodes, canvas.nodes));
    return { ok: true, operationsApplied: applied, errors, kept, ...countNodes(canvas) };
  });
}
