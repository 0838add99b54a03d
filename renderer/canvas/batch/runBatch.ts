import { findOutdated, findUnused } from '../../../common/canvas';
import { hasQuorvelStudioModel } from '../../../common/generation';
import { t } from '../../language';
import { useCanvasStore, useSettingsStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { type BatchKind, batchStateOf, findWaitingPictures } from './batchNodes';

const SUMMARY_MS = 4500;

/** Orders all nodes that can be made and have no result yet, or those of one kind, and says what came of it. Those of removed shots wait for
 * a press of their own. */
export async function runBatch(kind: BatchKind | 'all'): Promise<void> {
  const { nodes, edges, generateNode } = useCanvasStore.getState();
  const waiting = findWaitingPictures({ nodes, edges });
  const outdated = findOutdated({ nodes, edges });
  const unused = findUnused({ nodes, edges });
  const hasStudioModel = hasQuorvelStudioModel(useSettingsStore.getState().availableModels);
  const count = { submitted: 0, generating: 0, notRunnable: 0, succeeded: 0, failed: 0 };
  const orders: Promise<boolean>[] = [];
  for (const node of nodes) {
    if (unused.has(node.id)) continue;
    const state =
      kind === 'all' || node.type === kind ? batchStateOf(node, hasStudioModel, outdated) : undefined;
    if (state === 'runnable' && waiting.has(node.id)) count.notRunnable += 1;
    else if (state === 'runnable') orders.push(generateNode(node.id).catch(() => false));
    else if (state) count[state] += 1;
  }
  for (const hasLeft of await Promise.all(orders)) count[hasLeft ? 'submitted' : 'failed'] += 1;
  useToastStore.getState().addToast({
    message: t('canvas.batchRun.summary', count),
    tone: count.failed > 0 ? 'warning' : 'success',
    duration: SUMMARY_MS,
  });
}
