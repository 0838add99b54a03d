import { useEffect, useRef } from 'react';
import { claimPlayback, releasePlayback } from '../../widgets';

/** The next scene must not flash up before the film stands still. */
const STOP_BEFORE_SEC = 0.1;

interface ScenePreviewProps {
  url: string;
  /** Stands there until the film has loaded. */
  picture?: string;
  start: number;
  end: number;
  onBroken: () => void;
}

/** Plays a scene once, and goes back to its beginning. */
export function ScenePreview({ url, picture, start, end, onBroken }: ScenePreviewProps) {
  const video = useRef<HTMLVideoElement>(null);

  useEffect(() => {
    const element = video.current!;
    const pause = () => element.pause();
    const begin = () => {
      element.currentTime = start;
      claimPlayback(pause);
      element.play().catch(() => undefined);
    };
    if (element.readyState >= HTMLMediaElement.HAVE_METADATA) begin();
    else element.addEventListener('loadedmetadata', begin, { once: true });
    return () => {
      element.removeEventListener('loadedmetadata', begin);
      pause();
      releasePlayback(pause);
    };
  }, [start]);

  return (
    // biome-ignore lint/a11y/useMediaCaption: any film that the user has
    <video
      ref={video}
      src={url}
      poster={picture}
      onTimeUpdate={({ currentTarget }) => {
        if (currentTarget.paused || currentTarget.currentTime < end - STOP_BEFORE_SEC) return;
        currentTarget.pause();
        currentTarget.currentTime = start;
      }}
      onError={onBroken}
      onLoadedMetadata={({ currentTarget }) => !currentTarget.videoWidth && onBroken()}
    />
  );
}
