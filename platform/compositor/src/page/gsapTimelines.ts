import { hostStart, spanOnFilm } from '../composition/times';
import { documentReader } from './clips';

interface Timeline {
  pause(): void;
  totalTime(seconds: number): void;
}

interface Gsap {
  ticker: { lagSmoothing(threshold: number): void; remove(listener: unknown): void };
  globalTimeline: { autoRemoveChildren: boolean };
  updateRoot(seconds: number): void;
}

declare global {
  interface Window {
    __timelines?: Record<string, Timeline>;
    gsap?: Gsap;
  }
}

export function registeredTimelines(): [string, Timeline][] {
  return Object.entries(window.__timelines ?? {}).filter(
    ([, timeline]) => typeof timeline?.totalTime === 'function',
  );
}

/** Takes the page's animations over from GSAP's own clock. */
export function adoptTimelines(): void {
  const { gsap } = window;
  if (gsap?.ticker) {
    // Without smoothing a jump in film time is a jump, and tweens outside the registry can be sought as well.
    gsap.ticker.lagSmoothing(0);
    gsap.ticker.remove(gsap.updateRoot);
    gsap.globalTimeline.autoRemoveChildren = false;
  }
  for (const [, timeline] of registeredTimelines()) {
    timeline.pause();
    // A fresh timeline at 0 does not draw what is set at 0, so it is moved a little first.
    timeline.totalTime(0.0001);
  }
}

export function seekTimelines(time: number, filmStart: number): void {
  window.gsap?.updateRoot?.(time - filmStart);
  for (const [id, timeline] of registeredTimelines()) timeline.totalTime(Math.max(0, time - startOf(id)));
}

const starts = new Map<string, number>();

/** A sub-page's timeline counts from the start of the element that holds the sub-page. */
function startOf(id: string): number {
  let start = starts.get(id);
  if (start === undefined) {
    // The holding element may carry the same id as the page in it.
    const element = [...document.querySelectorAll(`[data-composition-id="${CSS.escape(id)}"]`)].at(-1);
    const isHost = element?.hasAttribute('data-composition-src');
    start = !element
      ? 0
      : isHost
        ? spanOnFilm(element, documentReader).start
        : hostStart(element, documentReader);
    starts.set(id, start);
  }
  return start;
}
