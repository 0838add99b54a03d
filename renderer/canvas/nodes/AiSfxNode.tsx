/*
 * Draws an aiSfx node through SoundNode, with a line about recommended sounds when the store has
 * any for this node.
 */
import { useTranslation } from '../../language';
import { useCanvasStore } from '../../stores';
import { canvasNode } from '../parts/canvasNode';
import { SoundNode } from '../parts/SoundNode';

export const AiSfxNode = canvasNode<'aiSfx'>(({ id, data, selected }) => {
  const { t } = useTranslation();
  // Selects the entry of this node alone, so a changed entry of another node does not redraw this
  // one.
  const found = useCanvasStore((canvas) => canvas.sfxRecommendationByNodeId[id]);
  // A resultDuration of 0 also falls back to the requested duration, because of the || operator.
  return (
    <SoundNode
      kind="aiSfx"
      className="canvas-node--ai-sfx"
      selected={selected}
      data={data}
      working={t('canvas.aiSfx.generating')}
      result={{ url: data.resultAudioPath ?? '', seconds: data.resultDuration || data.duration }}
      idleText={t('canvas.ready')}
      below={
        found && (
          <p className="sound__note tl-one-line" title={found.topName}>
            {t('canvas.aiSfx.recommendationSummary', { count: found.count, name: found.topName })}
          </p>
        )
      }
    />
  );
});
