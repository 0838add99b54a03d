/*
 * Draws an aiImage node in one of four states: a picture, work in progress, a failure, or idle. A
 * picture from an earlier try outranks a failure, which then shows as a warning in the mark.
 */
import { useTranslation } from '../../language';
import { NodeSign } from '../../panels';
import { canvasNode } from '../parts/canvasNode';
import { ratioOf } from '../parts/FilmNode';
import { NodeFailure, NodeFrame, NodeLight, NodeMark } from '../parts/NodeFrame';
import { NodePicture } from '../parts/NodePicture';

export const AiImageNode = canvasNode<'aiImage'>(({ data, selected }) => {
  const { t } = useTranslation();
  const { label, status } = data;
  // The old picture is hidden while a new one is being made. A path of blanks counts as no
  // picture.
  const result = status === 'generating' ? undefined : data.resultImageUrl?.trim();
  const failure = data.errorMessage?.trim();
  // An error counts as failed only when there is no picture to show; otherwise the frame gets no
  // status.
  const hasFailed = status === 'error' && !result;
  // A size of "1024x768" gives width 1024 and height 768, and a capital X works too. Without a
  // stored size, height is undefined and goes to ratioOf as such.
  const [width, height] = (data.size ?? '').split(/x/i).map(Number);
  return (
    <NodeFrame
      kind="aiImage"
      className="canvas-node--ai-image"
      selected={selected}
      status={hasFailed || status === 'generating' ? status : undefined}
      least={{ width: 120, height: 68 }}
      keepsShape
      style={{ '--picture-ratio': ratioOf({ width, height }) } as React.CSSProperties}
    >
      <NodeMark
        kind="aiImage"
        name={label}
        // The last try may have failed, and what there was before is still there.
        {...(result &&
          (failure
            ? { text: t('canvas.aiVideo.previousResult'), isWarning: true, title: failure }
            : { text: t('canvas.aiImage.result') }))}
      />
      {result ? (
        <NodePicture url={result} alt={label} />
      ) : status === 'generating' ? (
        <div className="canvas-node__picture">
          <NodeLight label={t('canvas.aiImage.generating')} />
        </div>
      ) : hasFailed ? (
        <div className="canvas-node__picture">
          <NodeFailure reason={failure || t('canvas.aiImage.error')} />
        </div>
      ) : (
        <div className="picture-idle" role="img" aria-label={t('canvas.ready')}>
          <NodeSign kind="aiImage" size={28} />
        </div>
      )}
    </NodeFrame>
  );
});
