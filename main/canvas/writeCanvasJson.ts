import {
  appendToCanvasDocument,
  type CanvasCount,
  type CanvasEnvelope,
  type CanvasValidationIssue,
  type CanvasWrite,
  collectCanvasNodes,
  countNodes,
  findAddedIssues,
  findBrought,
  isBlank,
  isVideoType,
  mergeCanvasDocument,
  parseCanvasDocument,
  placeLooseNodes,
  rememberWords,
  resolveNames,
} from '../../common/canvas';
import { isPlainObject } from '../../common/json';
import { readTextIfThere } from '../../platform/files';
import { locateCanvas, withCanvasLock } from '../projects';
import { readCast } from '../series';
import { readAgentWords, writeAgentWords } from './AgentWordsFile';
import { updateNodes } from './canvasPatch';
import { loadCanvasRuleContext, saveCanvas, withStoredVoices } from './canvasPlace';
import { findNewWarnings } from './checkReferences';
import { fillFromPlan, planFilesOf } from './fillFromPlan';
import { findUnknownKinds } from './findUnknownKinds';
import { isHalfBuilt } from './listUnbegunShots';
import { findTakenMedia } from './takenMedia';

const EMPTY = { nodes: [], edges: [] };
/** One of these without a prompt may be finished later, so it is no fault. */
const PROMPTED = ['aiImage', 'aiVideo', 'aiVoiceClone'];
const BROKEN = 'canvas.json 无法解析，未写入：先用 repair_json_file 修复；确定要重建时用 mode "replace"。';

/** Of a canvas that is written anew as a whole: its films may keep the frames that the user has given them. */
const framesOf = (stored: CanvasEnvelope = EMPTY): CanvasEnvelope => ({
  nodes: collectCanvasNodes(stored.nodes).filter(({ type }) => isVideoType(type)),
  edges: [],
});

export interface CanvasWriteRequest extends CanvasWrite {
  /** "append" when absent. */
  mode?: 'append' | 'replace';
  episodeId?: string;
}

export type CanvasWriteResult =
  | ({
      success: true;
      message: string;
      nodeCount: number;
      edgeCount: number;
      /** New nodes for which the plan has no prompt either. */
      withoutPrompt?: string[];
      /** What new pictures would be made without. */
      warnings?: string[];
    } & CanvasCount)
  | { success: false; message: string; errors?: CanvasValidationIssue[] };

/** Adds nodes and edges to the stored canvas, or puts them in place of the old ones. A refused write changes nothing. */
export async function writeCanvasJson(
  projectId: string,
  request: CanvasWriteRequest,
): Promise<CanvasWriteResult> {
  const { mode = 'append', episodeId, ...write } = request;
  const cast = await readCast(projectId).catch(() => undefined);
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
    // Links alone may be added; a canvas of nothing but links would lose all that stood there.
    if (write.nodes.length === 0 && (mode === 'replace' || !write.edges?.length)) {
      return { success: false, message: 'nodes 是空的：没有写入。只加连线时用 append，并给出 edges。' };
    }
    const filled = await fillFromPlan(merged.doc, write.nodes, planFilesOf(projectId, episodeId), existing);
    const written = resolveNames(filled, projectId);
    updateNodes(written, findBrought(existing ?? EMPTY, written));
    const returned = await findTakenMedia(place.absolutePath, written, {
      added: write.nodes,
      before: mode === 'replace' ? existing : undefined,
      isHalfBuilt: () => isHalfBuilt(projectId, episodeId),
    });
    updateNodes(written, returned.found);
    const errors = [
      ...findUnknownKinds(existing ?? EMPTY, written),
      ...(mode === 'replace'
        ? findAddedIssues(framesOf(existing), written, withStoredVoices(context, existing))
        : findAddedIssues(before, written, context)),
    ];
    if (errors.length > 0) return { success: false, message: 'canvas_semantic_invalid', errors };

    const known = mode === 'append' ? await readAgentWords(place.absolutePath) : undefined;
    const canvas = await saveCanvas(place.absolutePath, placeLooseNodes(written, context), context);
    returned.keep();
    await writeAgentWords(place.absolutePath, rememberWords(known, before.nodes, canvas.nodes));
    const [nodeCount, edgeCount] = [canvas.nodes.length, canvas.edges.length];
    const message = `已写入 canvas.json（${nodeCount} nodes, ${edgeCount} edges）`;
    const added = new Set(write.nodes.filter(isPlainObject).map(({ id }) => id));
    const withoutPrompt = canvas.nodes
      .filter(({ id, type, data }) => added.has(id) && PROMPTED.includes(type) && isBlank(data.prompt))
      .map(({ id }) => id);
    const warnings = findNewWarnings(before, canvas, cast);
    return {
      ...{ success: true, message, nodeCount, edgeCount },
      ...countNodes(canvas),
      ...(withoutPrompt.length > 0 && { withoutPrompt }),
      ...(warnings.length > 0 && { warnings }),
    };
  });
}
