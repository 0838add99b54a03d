/*
 * Draws an aiMusic node through SoundNode and lists its settings beneath.
 */
import { useTranslation } from '../../language';
import { canvasNode } from '../parts/canvasNode';
import { SoundNode } from '../parts/SoundNode';

export const AiMusicNode = canvasNode<'aiMusic'>(({ data, selected }) => {
  const { t } = useTranslation();
  // Until the real length is known, the requested duration stands in for it. The note appears
  // while the caption is blank. A timesignature of 3 is shown as "3/4".
  return (
    <SoundNode
      kind="aiMusic"
      className="canvas-node--ai-music"
      selected={selected}
      data={data}
      working={t('canvas.aiMusic.generating')}
      result={{ url: data.resultAudioPath, seconds: data.resultDuration ?? data.duration }}
      idleText={t('canvas.aiMusic.title')}
      below={
        <>
          {!data.caption.trim() && <p className="sound__note">{t('canvas.aiMusic.idleBadge')}</p>}
          <p className="sound__settings">
            <span>{data.duration}s</span>
            <span>{data.bpm} BPM</span>
            <span>{data.timesignature}/4</span>
          </p>
        </>
      }
    />
  );
});
