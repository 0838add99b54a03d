const known = new Set<Animation>();

/** CSS animations and transitions stand at the film's time, those begun later too: a frame depends on its time alone. */
export function seekStyleAnimations(seconds: number): void {
  // A finished animation is no longer listed, but the film may go back.
  for (const animation of document.getAnimations()) known.add(animation);
  for (const animation of known) {
    if (animation.playState === 'idle') {
      known.delete(animation);
      continue;
    }
    if (animation.playState !== 'paused') animation.pause();
    const time = seconds * 1000;
    if (animation.currentTime !== time) animation.currentTime = time;
  }
}
