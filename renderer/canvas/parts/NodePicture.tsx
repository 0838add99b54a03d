import { ImageOff } from 'lucide-react';
import { type CSSProperties, useContext } from 'react';
import { toThumbnailUrl } from '../../../common/assets';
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

/** A picture, or a film's still, in the size in which it is drawn; one that cannot be loaded leaves its frame and a sign. */
export function NodePicture({ url, alt, whole }: NodePictureProps) {
  const isClose = useContext(IsClose);
  const small = toThumbnailUrl(useMediaPageUrl(url), USUAL_WIDTH * (globalThis.devicePixelRatio || 1));
  return (
    <span
      className={joinClassNames('canvas-node__picture', whole && 'canvas-node__picture--whole')}
      // What is drawn from afar: as a ground it needs no edge that cuts it off.
      style={{ '--picture': `url(${JSON.stringify(small)})` } as CSSProperties}
    >
      <Thumbnail url={url} width={USUAL_WIDTH} alt={alt} whole={whole}>
        <ImageOff size={28} className="canvas-node__broken" />
      </Thumbnail>
      {isClose && <Thumbnail url={url} width={CLOSE_WIDTH} whole={whole} />}
    </span>
  );
}
