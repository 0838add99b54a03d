import type { CSSProperties } from 'react';
import { toPageUrl } from '../../../common/assets';
import { Dialog, UnifiedVideoPlayer } from '../../widgets';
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
  return (
    <Dialog title={name} width={960} isFlush onClose={onClose}>
      <div className="media-preview" style={{ '--film-room': '68vh' } as CSSProperties}>
        {isVideo ? (
          <UnifiedVideoPlayer src={src} ariaLabel={name} controls="below" autoPlay />
        ) : (
          <img src={toPageUrl(src)} alt={name} />
        )}
      </div>
    </Dialog>
  );
}
