import { useEffect, useRef, useState } from 'react';
import { claimPlayback, releasePlayback } from '../../widgets';

/** A film counts as over this many seconds before its end. */
const END_SLACK = 0.05;

/** The playhead of one film: the element plays, the page follows it. */
export function useFilmPreview(duration: number) {
  const film = useRef<HTMLVideoElement>(null);
  // The middle tells more than the first frame, which is often black.
  const [seconds, setSeconds] = useState(duration / 2);
  const [isPlaying, setPlaying] = useState(false);
  const [pause] = useState(() => () => film.current?.pause());

  useEffect(() => {
    if (!isPlaying) return;
    claimPlayback(pause);
    let request = requestAnimationFrame(function follow() {
      if (film.current) setSeconds(film.current.currentTime);
      request = requestAnimationFrame(follow);
    });
    return () => {
      cancelAnimationFrame(request);
      releasePlayback(pause);
    };
  }, [isPlaying, pause]);

  function seek(to: number): void {
    pause();
    const held = Math.min(duration, Math.max(0, to));
    setSeconds(held);
    if (film.current) film.current.currentTime = held;
  }
  function toggle(): void {
    const { current } = film;
    if (isPlaying || !current) pause();
    else {
      if (seconds >= duration - END_SLACK) current.currentTime = 0;
      current.play().catch(() => setPlaying(false));
    }
  }
  return {
    seconds,
    isPlaying,
    pause,
    seek,
    toggle,
    /** For the `video` element. */
    film: {
      ref: film,
      onLoadedMetadata: () => seek(seconds),
      onPlay: () => setPlaying(true),
      onPause: () => setPlaying(false),
      onEnded: () => setPlaying(false),
    },
  };
}
