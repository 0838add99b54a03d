/*
 * Draws an aiAudio node by passing its data, texts and result to SoundNode, which receives a
 * string as url even when no path is stored, along with the speed of the sound.
 */
import { useTranslation } from '../../language';
import { canvasNode } from '../parts/canvasNode';
import { SoundNode } from '../parts/SoundNode';

export const AiAudioNode = canvasNode<'aiAudio'>(({ data, selected }) => {
  const { t } = useTranslation();
  return (
    <SoundNode
      kind="aiAudio"
      className="canvas-node--ai-audio"
      selected={selected}
      data={data}
      working={t('canvas.aiAudio.generating')}
      result={{ url: data.resultAudioPath ?? '', seconds: data.resultDuration, speed: data.speed }}
      idleText={t('canvas.ready')}
    />
  );
});
