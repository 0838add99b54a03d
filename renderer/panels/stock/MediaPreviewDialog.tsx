import type { CSSProperties } from 'react';
import { Dialog, HeldMedia, heldAddressOf, UnifiedVideoPlayer, useMediaPageUrl } from '../../widgets';
import './MediaPreviewDialog.css';

interface MediaPreviewDialogProps {
  src: string;
  name: string;
  /** A film plays at once. */
  isVideo: boolean;
  onClose: () => void;
}

/** A picture or film at any address, large. */
export function MediaPreviewDialog({ src, name, isVideo, onClose }: MediaPreviewDialogProps) {
  const address = useMediaPageUrl(src);
  return (
    <Dialog title={name} width={960} isFlush onClose={onClose}>
      <div className="media-preview" style={{ '--film-room': '68vh' } as CSSProperties}>
        {isVideo ? (
          <UnifiedVideoPlayer src={src} ariaLabel={name} controls="below" autoPlay />
        ) : heldAddressOf(address) ? (
          <HeldMedia address={address} caption={name} />
        ) : (
          <img src={address} alt={name} />
        )}
      </div>
    </Dialog>
  );
}
