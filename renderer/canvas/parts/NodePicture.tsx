import { ImageOff } from 'lucide-react';
import { type CSSProperties, useContext } from 'react';
import { toThumbnailUrl } from '../../../common/assets';
import { useTranslation } from '../../language';
import { joinClassNames, Thumbnail, useMediaPageUrl } from '../../widgets';
import { IsClose } from './distance';

/** As wide as a node is drawn at the zoom with which a canvas opens, and from near. */
const USUAL_WIDTH = 240;
const CLOSE_WIDTH = 640;

interface NodePictureProps {
  url: string;
  alt?: string;
  /** All of it, in its own shape. */
  whole?: boolean;
}

/** A picture, or a film's still, in the size in which it is drawn; one that cannot be loaded leaves its frame, and says so. */
export function NodePicture({ url, alt, whole }: NodePictureProps) {
  const { t } = useTranslation();
  const isClose = useContext(IsClose);
  // Why one of the web does not come, nobody can tell.
  const isOwn = /^(asset|projectfile):/i.test(url.trim());
  const small = toThumbnailUrl(useMediaPageUrl(url), USUAL_WIDTH * (globalThis.devicePixelRatio || 1));
  return (
    <span
      className={joinClassNames('canvas-node__picture', whole && 'canvas-node__picture--whole')}
      // What is drawn from afar: as a ground it needs no edge that cuts it off.
      style={{ '--picture': `url(${JSON.stringify(small)})` } as CSSProperties}
    >
      <Thumbnail url={url} width={USUAL_WIDTH} alt={alt} whole={whole}>
        <span className="canvas-node__broken">
          <ImageOff size={28} />
          {isOwn && <span>{t('canvas.mediumLost')}</span>}
        </span>
      </Thumbnail>
      {isClose && <Thumbnail url={url} width={CLOSE_WIDTH} whole={whole} />}
    </span>
  );
}
