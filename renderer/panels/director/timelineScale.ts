// How the timeline lies on the screen. A zoom of 1 shows all of it; at 4 a quarter fits the view.

/** Least distance of two labels on the ruler, in pixels. */
const RULER_LABEL_SPACING = 56;
/** Seconds. Longer steps are whole multiples of the last one. */
const LONGEST_STEP = 600;
const RULER_STEPS = [0.5, 1, 2, 5, 10, 15, 30, 60, 120, 300, LONGEST_STEP];

export const DIRECTOR_ZOOM = { min: 0.25, fit: 1, step: 0.25 };
/** However long a film is, a second of it can be made at least this wide. */
const MIN_PX_PER_SECOND = 40;
const USUAL_MAX_ZOOM = 8;
const ZOOM_CAP = 128;

/** The times at which the ruler has a mark. */
export function rulerTicks(seconds: number, width: number): number[] {
  // Nothing is drawn before the width is known: a long film has more marks than a window can hold.
  if (!(seconds > 0 && width > 0)) return [0];
  const least = (RULER_LABEL_SPACING * seconds) / width;
  const step =
    RULER_STEPS.find((candidate) => candidate >= least) ?? Math.ceil(least / LONGEST_STEP) * LONGEST_STEP;
  // A tick at the very end counts, whatever the division made of it.
  const count = Math.floor(seconds / step + 1e-9);
  return Array.from({ length: count + 1 }, (_, at) => at * step);
}

export function clampDirectorZoom(zoom: number, max = USUAL_MAX_ZOOM): number {
  if (!Number.isFinite(zoom)) return DIRECTOR_ZOOM.fit;
  const { min, step } = DIRECTOR_ZOOM;
  const highest = Math.min(ZOOM_CAP, Math.max(min, max));
  return Math.min(highest, Math.max(min, Math.round(zoom / step) * step));
}

export function maxDirectorZoom(seconds: number, viewWidth: number): number {
  if (!(seconds > 0 && viewWidth > 0)) return USUAL_MAX_ZOOM;
  return clampDirectorZoom(Math.max(USUAL_MAX_ZOOM, (MIN_PX_PER_SECOND * seconds) / viewWidth), ZOOM_CAP);
}

/** Where the view must scroll to so that what lies at `x` in it stays there. */
export function scrollLeftForZoom(view: {
  scrollLeft: number;
  width: number;
  x: number;
  from: number;
  to: number;
}): number {
  const { scrollLeft, width, x, from, to } = view;
  if (!(from > 0 && to > 0 && width > 0)) return 0;
  return Math.max(0, ((scrollLeft + x) / from) * to - x);
}
