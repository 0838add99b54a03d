/*
 * Orders the missing media of the loaded canvas in one go. It reads the stored media facts and the
 * cast, derives a state for the nodes, and sorts them into orders, held-up nodes and plain counts.
 * The orders run side by side, and when all have answered one toast sums up the counts and a
 * second gives the reasons for what was held up.
 */
import { describeLeft, type LeftMedium, readMediaState } from '../../../common/canvas';
import { hasQuorvelStudioModel } from '../../../common/generation';
import { t, uiLanguage } from '../../language';
import { readCast, readMediaFacts, useCanvasStore, useSettingsStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { type BatchKind, batchStateOf } from './batchNodes';

const SUMMARY_MS = 4500;
const LONGER_MS = 10_000;

/**
 * Orders all nodes that can be made and have no result yet, or those of one kind, and says what came of it. Those of
 * removed shots wait for a press of their own, and so does what is held up.
 */
export async function runBatch(kind: BatchKind | 'all'): Promise<void> {
  const { loadedProjectId: projectId, loadedEpisodeId } = useCanvasStore.getState();
  if (!projectId) return;
  const place = { projectId, episodeId: loadedEpisodeId };
  const [facts, cast] = await Promise.all([
    readMediaFacts(place),
    readCast(projectId).catch(() => undefined),
  ]);
  // The store is read again because nodes may have changed during the reads. If another project or
  // episode is loaded by now, the facts belong to the old one and nothing may be ordered.
  const canvas = useCanvasStore.getState();
  if (canvas.loadedProjectId !== projectId || canvas.loadedEpisodeId !== loadedEpisodeId) return;
  const { nodes, edges, generateNode } = canvas;
  const media = readMediaState({ nodes, edges }, { ...facts, cast });
  const hasStudioModel = hasQuorvelStudioModel(useSettingsStore.getState().availableModels);
  const count = { submitted: 0, generating: 0, notRunnable: 0, succeeded: 0, failed: 0 };
  const left: LeftMedium[] = [];
  const orders: Promise<boolean>[] = [];
  for (const node of nodes) {
    // Nodes of another kind get no medium, so they are skipped below without being counted.
    const medium = kind === 'all' || node.type === kind ? media.get(node.id) : undefined;
    const state = batchStateOf(node, medium?.state, hasStudioModel);
    if (!medium || !state) continue;
    const { id, name, waitsFor } = medium;
    if (state !== 'runnable') count[state] += 1;
    else if (medium.heldUp) left.push({ id, name, ...medium.heldUp });
    else if (waitsFor.length > 0) count.notRunnable += 1;
    else orders.push(generateNode(id, { mayBeEarly: true }).catch(() => false));
  }
  // An order that rejects was turned into false above, so one failure can't stop the summary.
  // Answers of true, false and true add two to submitted and one to failed.
  for (const hasLeft of await Promise.all(orders)) count[hasLeft ? 'submitted' : 'failed'] += 1;
  const { addToast } = useToastStore.getState();
  addToast({
    message: t('canvas.batchRun.summary', count),
    tone: count.failed > 0 ? 'warning' : 'success',
    duration: SUMMARY_MS,
  });
  if (left.length > 0) {
    const reasons = describeLeft(left, { translate: t, language: uiLanguage() }).join(' ');
    const message = t('canvas.batchRun.heldUp', { count: left.length, reasons });
    addToast({ message, tone: 'warning', duration: LONGER_MS });
  }
}
