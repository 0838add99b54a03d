import type { CSSProperties, ReactNode } from 'react';
import { Dialog, HeldMedia, heldAddressOf, UnifiedVideoPlayer, useMediaPageUrl } from '../../widgets';
import './MediaPreviewDialog.css';

interface MediaPreviewDialogProps {
  src: string;
  name: string;
  /** A film plays at once. */
  isVideo: boolean;
  onClose: () => void;
  /** A small copy, which stands there until the original has come. */
  poster?: string;
  /** The dialog takes this shape. */
  size?: { width: number; height: number };
  /** A bar under it. */
  foot?: ReactNode;
}

const WIDTH = 960;
/** Room for the name and the buttons. */
const MIN_WIDTH = 440;
/** Of the window's height, for the picture. */
const HEIGHT_SHARE = 0.68;

/** A picture or film at any address, large. */
export function MediaPreviewDialog(props: MediaPreviewDialogProps) {
  const { src, name, isVideo, onClose, poster, size, foot } = props;
  const address = useMediaPageUrl(src);
  const ground = useMediaPageUrl(poster);
  const ratio = size && size.width > 0 && size.height > 0 ? size.width / size.height : undefined;
  const width = ratio
    ? Math.min(WIDTH, Math.max(MIN_WIDTH, Math.round(window.innerHeight * HEIGHT_SHARE * ratio)))
    : WIDTH;
  return (
    <Dialog title={name} width={width} isFlush onClose={onClose}>
      <div className="media-preview" style={{ '--film-room': '68vh' } as CSSProperties}>
        {isVideo ? (
          <UnifiedVideoPlayer
            key={src}
            src={src}
            poster={ground}
            ariaLabel={name}
            controls="below"
            autoPlay
          />
        ) : heldAddressOf(address) ? (
          <HeldMedia address={address} caption={name} />
        ) : (
          <img
            key={address}
            src={address}
            alt={name}
            style={{
              ...(ratio && { width: '100%', aspectRatio: ratio }),
              ...(ground && { backgroundImage: `url(${JSON.stringify(ground)})` }),
            }}
          />
        )}
      </div>
      {foot}
    </Dialog>
  );
}
