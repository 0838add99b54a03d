/*
 * Puts the media view into a dialog titled with the name, narrower for a sound than for a picture
 * or film, and asks for playback to start by itself.
 */
import { Dialog } from '../../widgets';
import { MediaView } from './MediaView';

interface MediaDialogProps {
  kind: 'image' | 'video' | 'audio';
  url: string;
  name: string;
  onClose: () => void;
}

/** One picture, film or sound over the window. */
export function MediaDialog({ kind, url, name, onClose }: MediaDialogProps) {
  return (
    <Dialog title={name} width={kind === 'audio' ? 560 : 1100} onClose={onClose}>
      <div className={`media-dialog media-dialog--${kind}`}>
        <MediaView kind={kind} url={url} name={name} autoPlay />
      </div>
    </Dialog>
  );
}
