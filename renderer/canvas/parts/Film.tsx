import { Play } from 'lucide-react';
import { type CSSProperties, type ReactNode, useContext, useEffect, useState } from 'react';
import { useTranslation } from '../../language';
import { measureMedia } from '../../stores';
import { formatMinutesSeconds, joinClassNames, Spinner, UnifiedVideoPlayer } from '../../widgets';
import { IsFar } from './distance';
import { NodeLight, useReasonOfWait } from './NodeFrame';
import { NodePicture } from './NodePicture';

interface FilmStripProps {
  /** Nothing made yet: the strip is hollow. */
  isEmpty?: boolean;
  /** "cut": by scissors; "human": upright; "clapper": under the sticks of a clapperboard. */
  look?: 'cut' | 'human' | 'clapper';
  /** Width over height, as CSS writes it. */
  ratio?: string;
  children: ReactNode;
}

/** A frame between two rows of holes. */
export function FilmStrip({ isEmpty, look, ratio, children }: FilmStripProps) {
  return (
    <>
      {look === 'clapper' && <div className="clapper" />}
      <div
        className={joinClassNames('film', look && `film--${look}`, isEmpty && 'film--empty')}
        style={ratio ? ({ '--film-ratio': ratio } as CSSProperties) : undefined}
      >
        <div className="film__frame">{children}</div>
      </div>
    </>
  );
}

interface FilmPictureProps {
  url: string;
  label?: string;
  isMuted?: boolean;
  whole?: boolean;
}

/** A film's still. It becomes a player when somebody wants to see the film: a hundred players are too many. */
export function FilmPicture({ url, label, isMuted, whole }: FilmPictureProps) {
  const { t } = useTranslation();
  const [playing, setPlaying] = useState<string>();
  if (playing === url) {
    return (
      <UnifiedVideoPlayer
        src={url}
        layout="fill"
        className="film__player nodrag nopan"
        ariaLabel={label}
        muted={isMuted}
        autoPlay
      />
    );
  }
  return (
    <>
      <NodePicture url={url} alt={label} whole={whole} />
      <button
        type="button"
        className="film__play nodrag nopan"
        aria-label={t('player.play')}
        onClick={(event) => {
          event.stopPropagation();
          setPlaying(url);
        }}
      >
        <Play size={15} fill="currentColor" />
      </button>
      <FilmLength url={url} />
    </>
  );
}

const lengths = new Map<string, Promise<number | undefined>>();

/** As it lies in the file: what was ordered may have changed since. From afar nobody could read it. */
function FilmLength({ url }: { url: string }) {
  const isFar = useContext(IsFar);
  const [seconds, setSeconds] = useState<number>();
  useEffect(() => {
    if (isFar) return;
    let isGone = false;
    const length = lengths.get(url) ?? measureMedia({ url, kind: 'video' }).catch(() => undefined);
    lengths.set(url, length);
    length.then((measured) => !isGone && setSeconds(measured));
    return () => {
      isGone = true;
    };
  }, [url, isFar]);
  return seconds ? <span className="film__time">{formatMinutesSeconds(seconds)}</span> : null;
}

export function FilmWork({ label, isSilent }: { label: string; isSilent?: boolean }) {
  const waits = useReasonOfWait() !== undefined;
  return (
    <>
      <NodeLight label={label} />
      <p className="node-status" role="status">
        {!waits && <Spinner />}
        {!isSilent && !waits && label}
      </p>
    </>
  );
}

export function FilmIdle({ label, children }: { label: string; children?: ReactNode }) {
  return (
    <div className="film__idle" role="img" aria-label={label}>
      {children ?? <Play size={30} />}
    </div>
  );
}
