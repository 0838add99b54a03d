/*
 * Draws an aiMultiDialogue node through SoundNode. The target is null, not left out, so a default
 * value for a missing prop would not take its place.
 */
import { useTranslation } from '../../language';
import { canvasNode } from '../parts/canvasNode';
import { SoundNode } from '../parts/SoundNode';

export const AiMultiDialogueNode = canvasNode<'aiMultiDialogue'>(({ data, selected }) => {
  const { t } = useTranslation();
  return (
    <SoundNode
      kind="aiMultiDialogue"
      className="canvas-node--ai-multi-dialogue"
      selected={selected}
      data={data}
      working={t('canvas.aiMultiDialogue.generating')}
      result={{ url: data.resultAudioPath, seconds: data.resultDuration }}
      idleText={t('canvas.aiMultiDialogue.title')}
      target={null}
    />
  );
});
