/*
 * Draws an audio node through SoundNode. It passes the label alone as data, without a status or a
 * working text, and turns resizing off.
 */
import { useTranslation } from '../../language';
import { canvasNode } from '../parts/canvasNode';
import { SoundNode } from '../parts/SoundNode';

export const AudioMediaNode = canvasNode<'audio'>(({ data: { label, audioUrl = '' }, selected }) => {
  const { t } = useTranslation();
  const noAudio = t('canvas.audioNode.noAudio');
  return (
    <SoundNode
      kind="audio"
      className="audio-node"
      selected={selected}
      data={{ label }}
      result={{ url: audioUrl.trim() }}
      idleText={noAudio}
      below={<p className="sound__note">{noAudio}</p>}
      isResizable={false}
    />
  );
});
