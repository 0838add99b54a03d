/*
 * Lists the kinds of nodes that can be made in batches, with how much of each is left. The outline
 * of the canvas and the states of its media are joined into one state for each node, and the
 * counts in the menu come from that list. Choosing an entry passes only 'all' or a kind to
 * runBatch, so the counts serve the display alone.
 */
import { Check, Play } from 'lucide-react';
import { type BatchCategoryCounts, isBatchCategoryComplete } from '../../../common/canvas';
import { useTranslation } from '../../language';
import { NODE_KINDS, NodeSign, useCanvasOutline } from '../../panels';
import { Button, Menu } from '../../widgets';
import { useMediaStates } from '../parts/nodeNews';
import { BATCH_KINDS, batchStateOf } from './batchNodes';
import { runBatch } from './runBatch';

/** Has many nodes made at once: all of them, or those of one kind. */
export function BatchRunMenu() {
  const { t } = useTranslation();
  const nodes = useCanvasOutline();
  const media = useMediaStates();
  // The third argument stays at its default, false. It can only decide between 'runnable' and
  // 'notRunnable', and both count as pending here.
  const states = nodes.map((node) => ({ kind: node.type, state: batchStateOf(node, media.get(node.id)) }));
  // Nodes without a batch state are left out. Pending is whatever has not succeeded, also what is
  // being made or lacks its inputs: three images that are 'succeeded', 'generating' and
  // 'notRunnable' give a total of 3 and 2 pending, shown as 2/3.
  const countOf = (wanted?: string): BatchCategoryCounts => {
    const counted = states.filter(({ kind, state }) => state && (!wanted || kind === wanted));
    return {
      total: counted.length,
      pending: counted.filter(({ state }) => state !== 'succeeded').length,
    };
  };
  const all = countOf();
  return (
    <Menu
      trigger={
        <Button
          tone="quiet"
          className="canvas-dock-button canvas-dock-button--go"
          aria-label={t('canvas.batchRun.button')}
          title={t('canvas.batchRun.button')}
          disabled={all.total === 0}
        >
          <Play />
        </Button>
      }
      entries={[
        {
          label: t('canvas.batchRun.all'),
          icon: <Play size={16} />,
          hint: <BatchRunMenuMeta counts={all} />,
          onSelect: () => void runBatch('all'),
        },
        'separator',
        { heading: t('canvas.batchRun.byType') },
        ...BATCH_KINDS.map((kind) => {
          // A kind is disabled only when it has no nodes to count; one whose nodes have all
          // succeeded can still be chosen.
          const counts = countOf(kind);
          return {
            label: t(NODE_KINDS[kind].nameKey),
            icon: <NodeSign kind={kind} />,
            hint: counts.total > 0 && <BatchRunMenuMeta counts={counts} />,
            disabled: counts.total === 0,
            onSelect: () => void runBatch(kind),
          };
        }),
      ]}
    />
  );
}

/** How many are still to be made. */
function BatchRunMenuMeta({ counts }: { counts: BatchCategoryCounts }) {
  const { t } = useTranslation();
  if (isBatchCategoryComplete(counts)) {
    const text = t('canvas.batchRun.allCompleted');
    return (
      <span className="batch-run__done" title={text}>
        <Check size={16} aria-label={text} />
      </span>
    );
  }
  return (
    <span className="tl-figures">
      {counts.pending}/{counts.total}
    </span>
  );
}
