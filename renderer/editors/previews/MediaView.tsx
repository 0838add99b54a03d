/*
 * Draws a picture, a film or a sound, each with its own way of ending or failing. A broken picture
 * is requested once more to learn the reason, a broken film gives way to a placeholder, and a
 * sound is paused when its view goes.
 */
import { TriangleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from '../../language';
import {
  EmptyState,
  HeldMedia,
  heldAddressOf,
  sharedAudioPlayer,
  UnifiedVideoPlayer,
  useMediaPageUrl,
  WaveformPlayer,
} from '../../widgets';
import { NoPreview } from './VideoThumbnail';
import './MediaView.css';

interface MediaViewProps {
  kind: 'image' | 'video' | 'audio';
  /** A stored or a page address. */
  url: string;
  name: string;
  autoPlay?: boolean;
}

/** A picture, a film or a sound, as large as its place allows. */
export function MediaView({ kind, url, name, autoPlay }: MediaViewProps) {
  // The address is the key of picture and film, so a new one starts afresh and does not inherit
  // the failure of the one before.
  return (
    <div className={`media-view media-view--${kind}`}>
      {kind === 'image' && <Picture key={url} url={url} name={name} />}
      {kind === 'video' && <Film key={url} url={url} name={name} autoPlay={autoPlay} />}
      {kind === 'audio' && <Sound url={url} name={name} />}
    </div>
  );
}

function Picture({ url, name }: { url: string; name: string }) {
  const { t } = useTranslation();
  const address = useMediaPageUrl(url);
  const [reason, setReason] = useState<string>();
  if (heldAddressOf(address)) return <HeldMedia address={address} caption={name} />;
  if (reason) {
    return (
      <EmptyState
        icon={<TriangleAlert size={24} />}
        title={t('previews.mediaFailed')}
        text={
          <>
            {t(`previews.mediaReason.${reason}`)}
            <br />
            {name}
          </>
        }
      />
    );
  }
  return <img src={address} alt={name} onError={() => void whyBroken(address).then(setReason)} />;
}

/** The browser says only that there is no picture. */
async function whyBroken(address: string): Promise<'gone' | 'unreadable' | 'unreachable'> {
  // A request without any answer rejects; made undefined here, it stays apart from an answer with
  // a bad status.
  const answer = await fetch(address, { credentials: 'include' }).catch(() => undefined);
  if (!answer) return 'unreachable';
  if (!answer.ok) return answer.status === 404 || answer.status === 410 ? 'gone' : 'unreachable';
  // The address did deliver something, so the trouble lies in the content: the browser could not
  // draw it.
  return 'unreadable';
}

/** Ends with its place: nobody could stop it any more. */
function Sound({ url, name }: { url: string; name: string }) {
  useEffect(
    () => () => {
      // The player is shared and may have gone on to another sound by now, which must keep
      // playing. When the address changes, this runs with the old one.
      if (sharedAudioPlayer.isCurrentUrl(url)) sharedAudioPlayer.pause();
    },
    [url],
  );
  return <WaveformPlayer audioUrl={url} label={name} variant="canvas" />;
}

function Film({ url, name, autoPlay }: { url: string; name: string; autoPlay?: boolean }) {
  const [isBroken, setBroken] = useState(false);
  if (isBroken) return <NoPreview />;
  return (
    <UnifiedVideoPlayer
      src={url}
      ariaLabel={name}
      controls="below"
      autoPlay={autoPlay}
      onError={() => setBroken(true)}
    />
  );
}
