import { useCallback, useEffect, useRef, useState } from 'react';
import { claimPlayback, mediaPageUrl, releasePlayback } from '../../widgets';

/** Lets the entries of a list be heard, one at a time. What plays ends with whoever shows the list. */
export function useSoundPreview() {
  const [playingId, setPlayingId] = useState<string>();
  const [failedIds, setFailedIds] = useState<readonly string[]>([]);
  const element = useRef<HTMLAudioElement>(undefined);

  const stop = useCallback(() => {
    element.current?.pause();
    element.current = undefined;
    releasePlayback(stop);
    setPlayingId(undefined);
  }, []);
  useEffect(() => stop, [stop]);

  /** Plays the sound, or ends it when it plays. */
  function toggle(id: string, url: string): void {
    const wasPlaying = playingId === id;
    stop();
    if (wasPlaying) return;
    claimPlayback(stop);
    // Lists of sounds and voices come from the services.
    const audio = new Audio(mediaPageUrl(url, true));
    element.current = audio;
    setPlayingId(id);
    const tell = (hasFailed: boolean) =>
      setFailedIds((ids) => [...ids.filter((other) => other !== id), ...(hasFailed ? [id] : [])]);
    const fail = () => {
      // One that was stopped before it could begin has not failed.
      if (element.current !== audio) return;
      tell(true);
      stop();
    };
    audio.onended = () => element.current === audio && stop();
    audio.onerror = fail;
    audio.play().then(() => tell(false), fail);
  }

  return { playingId, failedIds, toggle, stop };
}

export type SoundPreview = ReturnType<typeof useSoundPreview>;
