type Pause = () => void;

let playing: Pause | undefined;

/** One video plays at a time in a window: the one before is paused. */
export function claimVideoPlayback(pause: Pause): void {
  const before = playing;
  playing = pause;
  if (before !== pause) before?.();
}

export function releaseVideoPlayback(pause: Pause): void {
  if (playing === pause) playing = undefined;
}
