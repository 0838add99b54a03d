import { hostStart, spanOnFilm } from '../composition/times';
import { documentReader } from './clips';

interface Animation {
  parent?: Animation;
  startTime(): number;
  timeScale(): number;
}

interface Timeline extends Animation {
  pause(): void;
  totalTime(seconds: number, isSilent?: boolean): void;
  /** A single tween has none. */
  getChildren?(nested: boolean, tweens: boolean, timelines: boolean): Animation[];
}

interface Gsap {
  ticker: { lagSmoothing(threshold: number): void; remove(listener: unknown): void };
  globalTimeline: Timeline & { autoRemoveChildren: boolean };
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
    beginTweens(gsap.globalTimeline);
  }
  for (const [, timeline] of registeredTimelines()) {
    timeline.pause();
    beginTweens(timeline);
    // A fresh timeline at 0 does not draw what is set at 0, so it is moved a little first.
    timeline.totalTime(0.0001);
  }
}

/**
 * A tween takes the values it starts from when it is first drawn. A browser that draws only a part of the film
 * would find others there, wherever tweens overlap, so each is drawn once at its very start.
 */
function beginTweens(timeline: Timeline): void {
  const starts = (timeline.getChildren?.(true, true, false) ?? []).map((tween) =>
    timeWithin(timeline, tween),
  );
  for (const start of new Set(starts.sort((a, b) => a - b))) timeline.totalTime(start, true);
  timeline.totalTime(0, true);
}

function timeWithin(timeline: Timeline, animation: Animation): number {
  let time = 0;
  for (let at: Animation | undefined = animation; at && at !== timeline; at = at.parent) {
    time = at.startTime() + time / (at.timeScale() || 1);
  }
  return time;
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
