/*
 * Applies an agent's operations to a stored canvas and answers what came of it. Under the lock of
 * the project the canvas is read and cloned; the operations, the words of the user and the rules
 * that follow a change all work on the clone. The canvas as it was serves as the measure for each
 * of these steps and for the final check. A refusal at any point before the save therefore leaves
 * the canvas file untouched.
 */
import {
  type CanvasCount,
  type CanvasValidationIssue,
  collectCanvasNodes,
  countNodes,
  countShots,
  findAddedIssues,
  findBrought,
  findSameMedia,
  followLines,
  followPictures,
  followShots,
  type GraphNode,
  keepUserWords,
  markUnused,
  nodeDisplayLabel,
  parseCanvasDocument,
  placeLooseNodes,
  rememberRemoved,
  rememberRemovedMedia,
  rememberWords,
  resolveNames,
  type WordChange,
  withoutRemovedRows,
} from '../../common/canvas';
import { isPlainObject } from '../../common/json';
import { readRegularText } from '../../platform/files';
import { locateCanvas, withCanvasLock } from '../projects';
import { readCast } from '../series';
import { readAgentWords, writeAgentWords } from './AgentWordsFile';
import { applyCanvasPatchOperations, type CanvasPatchOperation, updateNodes } from './canvasPatch';
import { loadCanvasRuleContext, saveCanvas } from './canvasPlace';
import { findNewWarnings } from './checkReferences';
import { fillFromPlan, planFilesOf } from './fillFromPlan';
import { findUnknownKinds } from './findUnknownKinds';
import { isHalfBuilt } from './listUnbegunShots';
import { findTakenMedia } from './takenMedia';

export type CanvasPatchResult =
  | ({
      ok: true;
      operationsApplied: number;
      /** Tells of the operations that were skipped; the others are written. */
      errors: string[];
      /** What these leave to be done. */
      warnings: string[];
      /**
       * Empty when no agent's words are on record for this canvas.
       */
      kept: WordChange[];
    } & CanvasCount)
  | { ok: false; reason: string; errors: string[]; validationErrors?: CanvasValidationIssue[] };

/**
 * Changes the stored canvas. It stays as it was when no operation took effect, or when one breaks a canvas rule. What the
 * user has put in other words stays, too, except in the nodes that `replaced` names; `kept` tells of it.
 */
export async function applyCanvasPatch(
  projectId: string,
  operations: CanvasPatchOperation[],
  { episodeId, replaced }: { episodeId?: string; replaced?: readonly string[] } = {},
): Promise<CanvasPatchResult> {
  const refuse = (reason: string): CanvasPatchResult => ({ ok: false, reason, errors: [] });
  // A cast that cannot be read does not stop the patch, as only the warnings use it.
  const cast = await readCast(projectId).catch(() => undefined);
  return withCanvasLock(projectId, async () => {
    const place = await locateCanvas(projectId, episodeId).catch(() => undefined);
    if (!place) return refuse('invalid_project_id');
    const text = await readRegularText(place.absolutePath).catch(() => undefined);
    if (text === undefined) return refuse('missing_canvas');
    const before = parseCanvasDocument(text);
    if (!before) return refuse('invalid_json');

    // `before` must stay unchanged, since the steps below find their work by comparing the two.
    const after = structuredClone(before);
    const { applied, errors } = applyCanvasPatchOperations(after, operations);
    if (applied === 0) return { ok: false, reason: errors[0] ?? 'no_operations_applied', errors };
    const old = new Set(collectCanvasNodes(before.nodes).map(({ id }) => id));
    // A path operation can put a value of any kind among the nodes, hence the check for an object.
    const added = after.nodes.filter((node) => isPlainObject(node) && !old.has(String(node.id)));
    if (added.length > 0) {
      after.nodes = (await fillFromPlan(after, added, planFilesOf(projectId, episodeId))).nodes;
    }
    Object.assign(after, resolveNames(after, projectId));
    updateNodes(after, countShots(before, after));

    // Must be read before the save, because `writeAgentWords` replaces it at the end.
    const known = await readAgentWords(place.absolutePath);
    const { nodes, kept } = known
      ? keepUserWords(known, before.nodes, after.nodes, replaced)
      : { nodes: after.nodes, kept: [] };
    after.nodes = nodes;
    // From here on the rest of the canvas follows what was changed.
    after.edges = withoutRemovedRows(after.edges, before, after);
    // `found` holds data to merge into nodes; the nodes in `left` are not changed here but become
    // warnings.
    const { found, left } = followLines(before, after);
    updateNodes(after, found);
    const rules = [
      ...[followShots, followPictures, markUnused, rememberRemoved, rememberRemovedMedia],
      ...[findBrought, findSameMedia],
    ];
    // The order counts: what one rule finds is merged into `after` before the next one looks at
    // it.
    for (const find of rules) {
      updateNodes(after, find(before, after));
    }

    const returned = await findTakenMedia(place.absolutePath, after, {
      added,
      isHalfBuilt: () => isHalfBuilt(projectId, episodeId),
    });
    updateNodes(after, returned.found);

    const context = await loadCanvasRuleContext(projectId);
    const validationErrors = [...findUnknownKinds(before, after), ...findAddedIssues(before, after, context)];
    if (validationErrors.length > 0) {
      return { ok: false, reason: 'validation_failed', errors, validationErrors };
    }
    const canvas = await saveCanvas(place.absolutePath, placeLooseNodes(after, context), context);
    // Comes after the save, so a patch that fails the check never gets here.
    returned.keep();
    // Takes the nodes as they were saved, not as the agent sent them. A failed write of this
    // record is only logged, so the patch still counts as done.
    await writeAgentWords(place.absolutePath, rememberWords(known, before.nodes, canvas.nodes));
    const warnings = [...left.map(tellOtherLines), ...findNewWarnings(before, canvas, cast)];
    return { ok: true, operationsApplied: applied, errors, warnings, kept, ...countNodes(canvas) };
  });
}

const tellOtherLines = ({ id, data = {} }: GraphNode) =>
  `配音“${nodeDisplayLabel({ id, data })}”（${id}）念几个镜头的台词，和现在的台词对不上：把它的文字也改好`;
