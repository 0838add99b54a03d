/*
 * Shows the film at videoUrl in a strip, first as a still and as a player once somebody starts it,
 * or a line of text when the address is missing or blank. NodeFrame gets no status, so the node
 * never looks busy or failed.
 */
import { useTranslation } from '../../language';
import { canvasNode } from '../parts/canvasNode';
import { FilmPicture, FilmStrip } from '../parts/Film';
import { NodeFrame, NodeMark } from '../parts/NodeFrame';

export const VideoMediaNode = canvasNode<'video'>(({ data: { label, videoUrl }, selected }) => {
  const { t } = useTranslation();
  const url = videoUrl?.trim();
  return (
    <NodeFrame
      kind="video"
      className="video-node"
      selected={selected}
      least={{ width: 180, height: 100 }}
      keepsShape
    >
      <NodeMark kind="video" name={label} />
      <div className="canvas-node__body">
        {url ? (
          <FilmStrip>
            <FilmPicture url={url} label={label || t('canvas.video.title')} whole />
          </FilmStrip>
        ) : (
          <p className="canvas-node__none">{t('canvas.video.none')}</p>
        )}
      </div>
    </NodeFrame>
  );
});
