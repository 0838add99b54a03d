import { claimPlayback, mediaPageUrl, releasePlayback } from '../../../widgets';

/** Plays a sound of a hosted catalog once. Returns the way to end it. */
export function playPreviewUrl(url: string): () => void {
  const audio = new Audio(mediaPageUrl(url, true));
  const stop = () => {
    audio.pause();
    audio.currentTime = 0;
    releasePlayback(stop);
  };
  claimPlayback(stop);
  audio.onended = () => releasePlayback(stop);
  // It only goes with something else: without it nothing is missing.
  audio.play().catch(() => releasePlayback(stop));
  return stop;
}
