/*
 * Draws an aiVoiceClone node through SoundNode.
 */
import { useTranslation } from '../../language';
import { canvasNode } from '../parts/canvasNode';
import { SoundNode } from '../parts/SoundNode';

export const AiVoiceCloneNode = canvasNode<'aiVoiceClone'>(({ data, selected }) => {
  const { t } = useTranslation();
  // The duration is turned into a number: "12.5" gives 12.5, while a missing or unreadable value
  // gives NaN and so becomes 0.
  return (
    <SoundNode
      kind="aiVoiceClone"
      className="canvas-node--ai-voice-clone"
      selected={selected}
      data={data}
      working={t('canvas.aiVoiceClone.generating')}
      result={{ url: data.resultAudioPath, seconds: Number(data.resultDuration) || 0 }}
      idleText={t('canvas.ready')}
      // Its only input is the voice that it takes.
      target="audio"
    />
  );
});
