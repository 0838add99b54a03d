type Pause = () => void;

let playing: Pause | undefined;

/** One film or sound plays at a time in a window: the one before is paused. */
export function claimPlayback(pause: Pause): void {
  const before = playing;
  playing = pause;
  if (before !== pause) before?.();
}

export function releasePlayback(pause: Pause): void {
  if (playing === pause) playing = undefined;
}
