/*
 * Draws media and files that are already known by address: sound, film, pictures and documents.
 * Sound and film begin with a player and change to a notice with the name of the address once
 * loading fails. Pictures are shown as small buttons, and the clicked one is held in state until
 * its large view is closed. A document becomes a card whose action depends on whether it has a web
 * address or a path.
 */
import { FileText } from 'lucide-react';
import { useState } from 'react';
import { baseNameOf, nameOfAddress } from '../../../../common/paths';
import { useTranslation } from '../../../language';
import { formatFileSize } from '../../../stores';
import {
  Button,
  Dialog,
  HeldMedia,
  heldAddressOf,
  Notice,
  Thumbnail,
  UnifiedVideoPlayer,
  useMediaPageUrl,
} from '../../../widgets';
import { FileActions, withoutSizeNote } from '../FileActions';
import { ResultCard } from '../ResultCard';

export function AudioResult({ url }: { url: string }) {
  const { t } = useTranslation();
  const address = useMediaPageUrl(url);
  // Once set, this stays for the life of the component. A list of sounds should therefore key each
  // one by its address, so that a new address begins without the old failure.
  const [isBroken, setBroken] = useState(false);
  // The hooks above must all run before this return, as React needs the same hooks in the same
  // order on each render.
  if (heldAddressOf(address)) return <HeldMedia address={address} />;
  if (isBroken) {
    return (
      <Notice tone="danger">
        {t('chat.audioLoadError')} · {nameOfAddress(url)}
      </Notice>
    );
  }
  return (
    // biome-ignore lint/a11y/useMediaCaption: nobody has written any
    <audio className="audio-result" controls preload="metadata" src={address} onError={() => setBroken(true)}>
      {t('chat.browserNotSupported')}
    </audio>
  );
}

export function VideoResult({ url }: { url: string }) {
  const { t } = useTranslation();
  // As with sound, nothing sets this back; a new key is what gives another film a fresh try.
  const [isBroken, setBroken] = useState(false);
  if (isBroken) {
    return (
      <Notice tone="danger">
        {t('chat.videoLoadError')} · {nameOfAddress(url)}
      </Notice>
    );
  }
  return <UnifiedVideoPlayer className="video-result" src={url} onError={() => setBroken(true)} />;
}

const SHOWN_IMAGES = 4;

interface ImageResultsProps {
  urls: readonly string[];
  /** What each is called; without it they were made. */
  nameOf?: (count: number) => string;
}

/** Up to four pictures; the number of the others, which shows them. Each opens in its full size. */
export function ImageResults({ urls, nameOf }: ImageResultsProps) {
  const { t } = useTranslation();
  // The label is kept with the address, so the large view is titled like the button that was
  // clicked.
  const [opened, setOpened] = useState<{ url: string; title: string }>();
  const [isWhole, setWhole] = useState(false);
  // Of 7 pictures the first 4 are drawn and the button below reads "+3". After a click on it all 7
  // are drawn, the difference is 0 and the button is gone.
  const shown = isWhole ? urls : urls.slice(0, SHOWN_IMAGES);
  return (
    <div className="image-results" data-single={urls.length === 1 || undefined}>
      {shown.map((url, at) => {
        // Positions start at 0 and the numbers people read at 1, so the first picture is number 1.
        const label = nameOf?.(at + 1) ?? t('chat.generatedImageWithNumber', { count: at + 1 });
        return (
          <button key={url} type="button" aria-label={label} onClick={() => setOpened({ url, title: label })}>
            <Thumbnail url={url} width={urls.length === 1 ? 480 : 180} alt={label} whole={urls.length === 1}>
              <span className="image-results__broken">{t('chat.imageLoadFailed')}</span>
            </Thumbnail>
          </button>
        );
      })}
      {urls.length > shown.length && (
        <Button tone="quiet" onClick={() => setWhole(true)}>
          +{urls.length - shown.length}
        </Button>
      )}
      {opened && <LargePicture {...opened} onClose={() => setOpened(undefined)} />}
    </div>
  );
}

export function LargePicture({ url, title, onClose }: { url: string; title?: string; onClose: () => void }) {
  const { t } = useTranslation();
  // The picture is loaded from what the hook makes of the address, not from the address as it was
  // passed in.
  const address = useMediaPageUrl(url);
  return (
    <Dialog title={title ?? t('chat.generatedImage')} width={1100} isFlush onClose={onClose}>
      <img className="large-picture" src={address} alt={t('chat.generatedImage')} />
    </Dialog>
  );
}

/** "notes/a.md (2048 bytes)", or the address of a file that is shown nowhere. */
export function FileResult({ text, size }: { text: string; size?: number }) {
  const { t } = useTranslation();
  // The size note has to go before the path is used for the name, the hint and the link; the note
  // itself is read from the full text below.
  const path = withoutSizeNote(text);
  // A given size wins, even 0. Otherwise "notes/a.md (2048 bytes)" gives 2048, and a text without
  // a note gives NaN, which the check for a finite number turns into no detail at all.
  const bytes = size ?? Number(/\((\d+) bytes?\)/i.exec(text)?.[1]);
  const name = baseNameOf(path);
  // Web, blob and data addresses get a download link. Whatever else stands here is taken for a
  // path and handed to the file actions.
  return (
    <ResultCard
      sign={<FileText size={20} />}
      title={name}
      detail={Number.isFinite(bytes) ? formatFileSize(bytes) : undefined}
      hint={path}
    >
      {/^(https?:|blob:|data:)/i.test(path) ? (
        <a className="tl-button" href={path} download={name} target="_blank" rel="noopener noreferrer">
          {t('chat.download')}
        </a>
      ) : (
        <FileActions path={path} />
      )}
    </ResultCard>
  );
}
