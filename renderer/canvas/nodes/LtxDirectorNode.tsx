/*
 * Draws a canvas node through FilmNode, which picks the frame from status and result; the strip
 * gets a ratio only when custom_width and custom_height are both above zero.
 */
import { useTranslation } from '../../language';
import { canvasNode } from '../parts/canvasNode';
import { FilmNode, ratioOf } from '../parts/FilmNode';

export const LtxDirectorNode = canvasNode<'ltxDirector'>(({ data, selected }) => {
  const { t } = useTranslation();
  return (
    <FilmNode
      kind="ltxDirector"
      texts="canvas.ltxDirector"
      className="canvas-node--ltx-director"
      selected={selected}
      data={data}
      look="clapper"
      ratio={ratioOf({ width: data.custom_width, height: data.custom_height })}
      idleText={t('canvas.ltxDirector.idle')}
    />
  );
});
