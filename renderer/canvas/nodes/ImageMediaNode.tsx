/*
 * Draws an image node: a frame that keeps its shape, with the whole picture in it or a text when
 * the url is missing or blank. A node without a label uses a general title as the picture's alt
 * text.
 */
import { useTranslation } from '../../language';
import { canvasNode } from '../parts/canvasNode';
import { NodeFrame, NodeMark } from '../parts/NodeFrame';
import { NodePicture } from '../parts/NodePicture';

export const ImageMediaNode = canvasNode<'image'>(({ data: { label, imageUrl }, selected }) => {
  const { t } = useTranslation();
  return (
    <NodeFrame
      kind="image"
      className="image-node"
      selected={selected}
      least={{ width: 120, height: 68 }}
      keepsShape
    >
      <NodeMark kind="image" name={label} />
      <div className="canvas-node__body">
        {imageUrl?.trim() ? (
          <NodePicture url={imageUrl} alt={label || t('canvas.imageNode.title')} whole />
        ) : (
          <p className="canvas-node__none">{t('canvas.imageNode.none')}</p>
        )}
      </div>
    </NodeFrame>
  );
});
