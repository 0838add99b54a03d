/*
 * Draws an aiVideoUpscale node through FilmNode. Besides the node's data it passes the source
 * video, with any durationError as its fault; a null error becomes undefined. No ratio is passed.
 */
import { useTranslation } from '../../language';
import { canvasNode } from '../parts/canvasNode';
import { FilmNode } from '../parts/FilmNode';

export const AiVideoUpscaleNode = canvasNode<'aiVideoUpscale'>(({ data, selected }) => {
  const { t } = useTranslation();
  return (
    <FilmNode
      kind="aiVideoUpscale"
      texts="canvas.aiVideoUpscale"
      className="canvas-node--ai-video-upscale"
      selected={selected}
      data={data}
      keptText={t('canvas.aiVideoUpscale.regenFailed')}
      source={{
        url: data.sourceVideoUrl?.trim() ?? '',
        text: t('canvas.aiVideoUpscale.source'),
        fault: data.durationError ?? undefined,
      }}
      idleText={t('canvas.aiVideoUpscale.idleHint')}
      isSilent
    />
  );
});
