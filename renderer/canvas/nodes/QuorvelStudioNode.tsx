/*
 * Draws a canvas node through FilmNode, with the ratio from the data's own width and height, one
 * fixed text for a failure that left no result, and the chosen mode inside the strip while it is
 * idle.
 */
import { useTranslation } from '../../language';
import { canvasNode } from '../parts/canvasNode';
import { FilmNode, ratioOf } from '../parts/FilmNode';

export const QuorvelStudioNode = canvasNode<'quorvelStudio'>(({ data, selected }) => {
  const { t } = useTranslation();
  return (
    <FilmNode
      kind="quorvelStudio"
      texts="canvas.quorvelStudio"
      className="canvas-node--quorvel-studio"
      selected={selected}
      data={data}
      look="cut"
      ratio={ratioOf(data)}
      // The service's own words are no help here; the panel tells them.
      failure={t('canvas.quorvelStudio.error')}
      idleText={t('canvas.quorvelStudio.idle')}
      idle={<span className="film__mode">{t(`canvas.quorvelStudio.mode.${data.mode}`)}</span>}
    />
  );
});
