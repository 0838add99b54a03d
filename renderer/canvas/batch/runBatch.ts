import { findOutdated, findUnused, findWaiting } from '../../../common/canvas';
import { hasQuorvelStudioModel } from '../../../common/generation';
import { t } from '../../language';
import { findPerhapsPaid, readCast, useCanvasStore, useSettingsStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { type BatchKind, batchStateOf } from './batchNodes';

const SUMMARY_MS = 4500;
const LONGER_MS = 10_000;

/**
 * Orders all nodes that can be made and have no result yet, or those of one kind, and says what came of it. Those of
 * removed shots wait for a press of their own, and so do those whose last order may be paid for already.
 */
export async function runBatch(kind: BatchKind | 'all'): Promise<void> {
  const { loadedProjectId: projectId, loadedEpisodeId } = useCanvasStore.getState();
  if (!projectId) return;
  const place = { projectId, episodeId: loadedEpisodeId };
  const [perhapsPaid, cast] = await Promise.all([
    findPerhapsPaid(place),
    readCast(projectId).catch(() => undefined),
  ]);
  const canvas = useCanvasStore.getState();
  if (canvas.loadedProjectId !== projectId || canvas.loadedEpisodeId !== loadedEpisodeId) return;
  const { nodes, edges, generateNode } = canvas;
  const waiting = findWaiting({ nodes, edges }, cast);
  const outdated = findOutdated({ nodes, edges });
  const unused = findUnused({ nodes, edges });
  const hasStudioModel = hasQuorvelStudioModel(useSettingsStore.getState().availableModels);
  const count = { submitted: 0, generating: 0, notRunnable: 0, succeeded: 0, failed: 0 };
  let doubtful = 0;
  const orders: Promise<boolean>[] = [];
  for (const node of nodes) {
    if (unused.has(node.id)) continue;
    const state =
      kind === 'all' || node.type === kind ? batchStateOf(node, hasStudioModel, outdated) : undefined;
    if (state === 'runnable' && perhapsPaid.has(node.id)) doubtful += 1;
    else if (state === 'runnable' && waiting.has(node.id)) count.notRunnable += 1;
    else if (state === 'runnable')
      orders.push(generateNode(node.id, { mayBeEarly: true }).catch(() => false));
    else if (state) count[state] += 1;
  }
  for (const hasLeft of await Promise.all(orders)) count[hasLeft ? 'submitted' : 'failed'] += 1;
  const { addToast } = useToastStore.getState();
  addToast({
    message: t('canvas.batchRun.summary', count),
    tone: count.failed > 0 ? 'warning' : 'success',
    duration: SUMMARY_MS,
  });
  if (doubtful > 0) {
    const message = t('canvas.batchRun.mayBePaid', { count: doubtful });
    addToast({ message, tone: 'warning', duration: LONGER_MS });
  }
}
