import { spanOnFilm } from '../composition/times';
import { documentReader } from './clips';

interface Run {
  /** The film time at which the animation began, in seconds. */
  begin: number;
  /** Whether the page itself holds it. */
  isHeld: boolean;
}

/** A finished one is no longer listed, but the film may go back. */
const runs = new Map<Animation, Run>();

/** When a property of an element, or of what a style puts before or after its content, last began to change. */
const changes = new WeakMap<Element, Map<string, number>>();

/** More than this between two calls is a jump: what happened in between nobody saw. */
const STEP = 1.1;

/** Changes that follow each other this closely are one movement. */
const FRAME = 0.12;

/** Before any transition, so that it is over. */
const LONG_AGO = -100_000;

let last = 0;

/**
 * CSS animations and transitions stand at the film's time, counted from the moment they began: a frame depends on its
 * time alone. What begins between two frames is noticed by the call for the second, so none may be left out.
 */
export function seekStyleAnimations(seconds: number, filmStart: number): void {
  const isStep = seconds >= last && seconds - last < STEP;
  for (const animation of document.getAnimations()) {
    if (runs.has(animation)) continue;
    const begin = beginOf(animation, isStep ? seconds : undefined, filmStart);
    runs.set(animation, { begin, isHeld: animation.playState === 'paused' });
  }
  last = seconds;
  for (const [animation, run] of runs) {
    if (animation.playState === 'idle') {
      runs.delete(animation);
      continue;
    }
    const wasHeld = run.isHeld;
    run.isHeld = animation.playState === 'paused';
    // When the page lets it go on, it does so from where it stands.
    if (wasHeld) run.begin = seconds - Number(animation.currentTime) / 1000;
    if (wasHeld && run.isHeld) continue;
    // Standing still without being paused: that is for the page's own styles and scripts.
    if (!run.isHeld && animation.playbackRate !== 0) animation.playbackRate = 0;
    const time = (seconds - run.begin) * 1000;
    if (animation.currentTime !== time) animation.currentTime = time;
  }
}

/** @param now undefined after a jump: nobody knows when it began */
function beginOf(animation: Animation, now: number | undefined, filmStart: number): number {
  const seconds = now ?? 0;
  const { effect } = animation;
  const target = effect instanceof KeyframeEffect ? effect.target : null;
  if (!effect || !target) return seconds;
  if (animation instanceof CSSTransition) {
    if (now === undefined) return LONG_AGO;
    const properties = changes.get(target) ?? new Map<string, number>();
    changes.set(target, properties);
    const property = `${(effect as KeyframeEffect).pseudoElement ?? ''} ${animation.transitionProperty}`;
    const before = properties.get(property) ?? LONG_AGO;
    properties.set(property, seconds);
    // A timeline that moves the property frame by frame means just these values.
    return before < seconds && seconds - before < FRAME ? LONG_AGO : seconds;
  }
  // In a clip it begins when the clip enters, unless its delay counts from the film's start and reaches that far.
  const entrance = spanOnFilm(target, documentReader).start - filmStart;
  const wait = (entrance - seconds) * 1000;
  return wait > 0 && (effect.getTiming().delay ?? 0) < wait ? entrance : seconds;
}

/** Animations written into SVG drawings have a clock of their own. */
export function seekDrawings(seconds: number): void {
  const parts = document.querySelectorAll<SVGElement>('animate, animateMotion, animateTransform, set');
  for (const drawing of new Set([...parts].map((part) => part.ownerSVGElement))) {
    if (!drawing?.animationsPaused()) drawing?.pauseAnimations();
    drawing?.setCurrentTime(seconds);
  }
}
