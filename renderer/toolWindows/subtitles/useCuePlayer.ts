import { useEffect, useState } from 'react';
import { claimPlayback, releasePlayback } from '../../widgets';
import { useAsrToolStore } from './useAsrToolStore';

/** How often it is looked whether a cue has come to its end: about once a frame. */
const LOOK_MS = 15;

export type CuePlayer = ReturnType<typeof useCuePlayer>;

/**
 * The recording, played whole or cue by cue. Its element lives as long as the window: it can move from place to place
 * on the page while it plays.
 */
export function useCuePlayer(url: string) {
  const [media] = useState(() => document.createElement('video'));
  const [isPlaying, setPlaying] = useState(false);
  const [hasPicture, setHasPicture] = useState(false);
  const [isBroken, setBroken] = useState(false);
  const [heardId, setHeardId] = useState<string>();
  const playingId = useAsrToolStore(({ playingSegmentId }) => playingSegmentId);
  const selectedId = useAsrToolStore((tool) => tool.selectedId);

  useEffect(() => {
    const pause = () => media.pause();
    const listeners = {
      play() {
        claimPlayback(pause);
        setPlaying(true);
      },
      pause() {
        setPlaying(false);
        useAsrToolStore.getState().setPlayingSegmentId(undefined);
      },
      loadedmetadata: () => setHasPicture(media.videoWidth > 0),
      error: () => setBroken(media.hasAttribute('src')),
    };
    const names = Object.keys(listeners) as (keyof typeof listeners)[];
    for (const name of names) media.addEventListener(name, listeners[name]);
    return () => {
      for (const name of names) media.removeEventListener(name, listeners[name]);
      media.pause();
      releasePlayback(pause);
    };
  }, [media]);

  useEffect(() => {
    setHasPicture(false);
    setBroken(false);
    setPlaying(false);
    if (!url) return;
    media.src = url;
    return () => {
      // Lets the file go.
      media.removeAttribute('src');
      media.load();
    };
  }, [media, url]);

  useEffect(() => {
    const cue = useAsrToolStore.getState().subtitles.find(({ id }) => id === selectedId);
    if (cue) media.currentTime = cue.start;
  }, [media, selectedId]);

  useEffect(() => {
    if (!isPlaying) return;
    const look = setInterval(() => {
      const { subtitles, playingSegmentId } = useAsrToolStore.getState();
      const { currentTime } = media;
      const own = playingSegmentId && subtitles.find(({ id }) => id === playingSegmentId);
      // One without times goes on to the end.
      if (own && own.end > own.start && currentTime >= own.end) media.pause();
      setHeardId(subtitles.find(({ start, end }) => start <= currentTime && currentTime < end)?.id);
    }, LOOK_MS);
    return () => {
      clearInterval(look);
      setHeardId(undefined);
    };
  }, [media, isPlaying]);

  // Refused when it is paused before it could begin.
  const play = () => void media.play().catch(() => undefined);

  return {
    media,
    isPlaying,
    hasPicture,
    /** Nothing can be heard of this format here. */
    isBroken,
    /** The cue that is played on its own. */
    playingId: isPlaying ? playingId : undefined,
    /** The cue that is heard now, whatever is played. */
    heardId,
    /** Plays on from where it stands, or pauses. */
    toggle() {
      useAsrToolStore.getState().setPlayingSegmentId(undefined);
      if (media.paused) play();
      else media.pause();
    },
    toggleCue(id: string) {
      const { subtitles, playingSegmentId, selectSubtitle, setPlayingSegmentId } = useAsrToolStore.getState();
      const cue = subtitles.find((other) => other.id === id);
      if (!cue) return;
      if (playingSegmentId === id && !media.paused) {
        media.pause();
        return;
      }
      selectSubtitle(id);
      media.currentTime = cue.start;
      setPlayingSegmentId(id);
      play();
    },
  };
}
