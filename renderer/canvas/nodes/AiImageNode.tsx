import { useTranslation } from '../../language';
import { NodeSign } from '../../panels';
import { canvasNode } from '../parts/canvasNode';
import { ratioOf } from '../parts/FilmNode';
import { NodeFrame, NodeLight, NodeMark } from '../parts/NodeFrame';
import { NodePicture } from '../parts/NodePicture';

export const AiImageNode = canvasNode<'aiImage'>(({ data, selected }) => {
  const { t } = useTranslation();
  const { label, status } = data;
  const result = status === 'generating' ? undefined : data.resultImageUrl?.trim();
  const [width, height] = (data.size ?? '').split(/x/i).map(Number);
  return (
    <NodeFrame
      kind="aiImage"
      className="canvas-node--ai-image"
      selected={selected}
      status={status === 'generating' ? status : undefined}
      least={{ width: 120, height: 68 }}
      keepsShape
      style={{ '--picture-ratio': ratioOf({ width, height }) } as React.CSSProperties}
    >
      <NodeMark kind="aiImage" name={label} text={result ? t('canvas.aiImage.result') : undefined} />
      {result ? (
        <NodePicture url={result} alt={label} />
      ) : status === 'generating' ? (
        <div className="canvas-node__picture">
          <NodeLight label={t('canvas.aiImage.generating')} />
        </div>
      ) : (
        <div className="picture-idle" role="img" aria-label={t('canvas.ready')}>
          <NodeSign kind="aiImage" size={28} />
        </div>
      )}
    </NodeFrame>
  );
});
