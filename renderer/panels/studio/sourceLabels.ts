/** The steps of the ruler, in seconds, and up to which length of the film each does. */
const RULER_STEPS: readonly [upTo: number, step: number][] = [
  [10, 1],
  [20, 2],
  [60, 5],
  [120, 10],
  [600, 30],
  [1800, 60],
  [7200, 300],
  [Infinity, 600],
];

/** The times at which the ruler of a source film has a mark; the last one is its end. */
export function sourceRulerTicks(duration: number): number[] {
  if (!(duration > 0)) return [0];
  const [, step] = RULER_STEPS.find(([upTo]) => duration <= upTo)!;
  const whole = Array.from({ length: Math.ceil(duration / step) }, (_, at) => at * step);
  // Two figures would lie on each other.
  const apart = whole.filter((tick) => tick === 0 || duration - tick >= step / 2);
  return [...apart, Math.round(duration * 100) / 100];
}

export const formatSourceSeconds = (seconds: number) => seconds.toFixed(2);

/** The frames of a piece, or its seconds where nobody knows the frame rate. */
export function sourceSegmentLabel(start: number, end: number, fps = 0): string {
  if (!(fps > 0)) return `${formatSourceSeconds(start)}–${formatSourceSeconds(end)}`;
  const first = Math.round(start * fps);
  return `${first}-${Math.max(first, Math.round(end * fps) - 1)}`;
}

/** "1:05", "12s", "12.50s". */
export function formatSourceDuration(seconds: number): string {
  const hundredths = Math.round(seconds * 100);
  const whole = Math.floor(hundredths / 100);
  if (whole >= 60) return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
  return hundredths % 100 > 0 ? `${(hundredths / 100).toFixed(2)}s` : `${whole}s`;
}

/** "1920x1080 · 30fps", as far as it is known. */
export function formatVideoInfo(info?: { width?: number; height?: number; fps?: number }): string {
  const size = info?.width && info.height && `${info.width}x${info.height}`;
  const rate = info?.fps && `${Math.round(info.fps)}fps`;
  return [size, rate].filter(Boolean).join(' · ');
}
