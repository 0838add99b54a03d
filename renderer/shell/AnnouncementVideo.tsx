import { Play } from 'lucide-react';
import { useRef, useState } from 'react';
import { objectStorageSnapshotUrl } from '../stores';
import { joinClassNames, Spinner } from '../widgets';

/** Plays while the pointer is on it, and shows a still otherwise. */
export function AnnouncementVideo({ src, title }: { src: string; title: string }) {
  const video = useRef<HTMLVideoElement>(null);
  const isHovered = useRef(false);
  const [isPlaying, setIsPlaying] = useState(false);
  const [isStillBroken, setIsStillBroken] = useState(false);
  const still = isStillBroken ? undefined : objectStorageSnapshotUrl(src);

  function play() {
    isHovered.current = true;
    // Refused when the pointer has left again before it could begin.
    video.current?.play().catch(() => {});
  }
  function rewind() {
    isHovered.current = false;
    setIsPlaying(false);
    if (!video.current) return;
    video.current.pause();
    video.current.currentTime = 0;
  }

  return (
    <div
      className={joinClassNames('announcement__media', isPlaying && 'announcement__media--playing')}
      onPointerEnter={play}
      onPointerLeave={rewind}
    >
      <video
        ref={video}
        src={src}
        title={title}
        muted
        loop
        playsInline
        preload="metadata"
        onPlaying={() => setIsPlaying(isHovered.current)}
      />
      {still && <img src={still} alt="" onError={() => setIsStillBroken(true)} />}
      {!isPlaying && <span className="announcement__hint">{still ? <Play size={22} /> : <Spinner />}</span>}
    </div>
  );
}
