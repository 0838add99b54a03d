/*
 * Draws an aiVideo node through FilmNode, with the picture ratio worked out by ratioOf from the
 * node's own data.
 */
import { useTranslation } from '../../language';
import { canvasNode } from '../parts/canvasNode';
import { FilmNode, ratioOf } from '../parts/FilmNode';

export const AiVideoNode = canvasNode<'aiVideo'>(({ data, selected }) => {
  const { t } = useTranslation();
  return (
    <FilmNode
      kind="aiVideo"
      texts="canvas.aiVideo"
      className="canvas-node--ai-video"
      selected={selected}
      data={data}
      ratio={ratioOf(data)}
      idleText={t('canvas.ready')}
    />
  );
});
