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
    const time = seconds * 1000;
    const isPaused = animation.playState === 'paused' && !animation.pending;
    if (isPaused && animation.currentTime === time) continue;
    if (!isPaused) animation.pause();
    // Setting the time also ends the pause's wait for the next frame, in which the animation would run on.
    animation.currentTime = time;
  }
  seekDrawings(seconds);
}

/** Animations written into SVG drawings have a clock of their own. */
function seekDrawings(seconds: number): void {
  const parts = document.querySelectorAll<SVGElement>('animate, animateMotion, animateTransform, set');
  for (const drawing of new Set([...parts].map((part) => part.ownerSVGElement))) {
    if (!drawing?.animationsPaused()) drawing?.pauseAnimations();
    drawing?.setCurrentTime(seconds);
  }
}
