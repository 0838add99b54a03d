/*
 * Draws a muted, looping video as a button that starts on hover or focus and goes back to the
 * first frame afterwards. A ref tells whether it is wanted right now, and the states tell what to
 * draw over it: the still, a play sign or a spinner.
 */
import { Play } from 'lucide-react';
import { useRef, useState } from 'react';
import { objectStorageSnapshotUrl } from '../stores';
import { joinClassNames, Spinner } from '../widgets';

/** Plays while the pointer or the focus is on it, and shows a still otherwise. */
export function AnnouncementVideo({ src, title }: { src: string; title: string }) {
  const video = useRef<HTMLVideoElement>(null);
  // A ref, because `onPlaying` may fire after the pointer has left and must see the value of that
  // moment. A late event then sets `isPlaying` to false.
  const isAttended = useRef(false);
  const [isPlaying, setIsPlaying] = useState(false);
  const [isLoaded, setIsLoaded] = useState(false);
  const [isStillBroken, setIsStillBroken] = useState(false);
  // Once the still fails to load it is given up for the life of this component, and the hint then
  // waits for the video's own data.
  const still = isStillBroken ? undefined : objectStorageSnapshotUrl(src);

  function play() {
    isAttended.current = true;
    // Refused when it is left again before it could begin.
    video.current?.play().catch(() => {});
  }
  function rewind() {
    isAttended.current = false;
    setIsPlaying(false);
    if (!video.current) return;
    video.current.pause();
    video.current.currentTime = 0;
  }

  return (
    <button
      type="button"
      className={joinClassNames('announcement__media', isPlaying && 'announcement__media--playing')}
      aria-label={title}
      onPointerEnter={play}
      onPointerLeave={rewind}
      onFocus={play}
      onBlur={rewind}
    >
      <video
        ref={video}
        src={src}
        muted
        loop
        playsInline
        preload="metadata"
        onLoadedData={() => setIsLoaded(true)}
        onPlaying={() => setIsPlaying(isAttended.current)}
      />
      {still && <img src={still} alt="" onError={() => setIsStillBroken(true)} />}
      {!isPlaying && (
        <span className="announcement__hint">{still || isLoaded ? <Play size={22} /> : <Spinner />}</span>
      )}
    </button>
  );
}
