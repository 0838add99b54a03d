export const QUORVEL_FPS_MIN = 1;
export const QUORVEL_FPS_MAX = 60;
export const QUORVEL_DEFAULT_FPS = 24;
/** What a request may ask for. */
export const QUORVEL_LENGTH_LIMITS = { min: 1, max: 8192 } as const;
/** The longest film of 4k + 1 frames, which is how the model counts. */
export const QUORVEL_MAX_FRAMES = 8189;
const NEW_FILM_FRAMES = 81;

export function clampQuorvelFps(value: unknown): number {
  if (!isNumber(value)) return QUORVEL_DEFAULT_FPS;
  return clamp(Math.round(value), QUORVEL_FPS_MIN, QUORVEL_FPS_MAX);
}

export function maxQuorvelSeconds(fps: number = QUORVEL_DEFAULT_FPS): number {
  return Math.max(1, Math.floor(QUORVEL_MAX_FRAMES / clampQuorvelFps(fps)));
}

/** Whole seconds, as shown to people and told to the gateway. */
export function quorvelSecondsFromFrames(frames: number, fps: number): number {
  return Math.max(1, Math.round(frames / clampQuorvelFps(fps)));
}

export function snapQuorvelFrameCount(frames: unknown): number {
  if (!isNumber(frames)) return NEW_FILM_FRAMES;
  return clamp(Math.round((Math.round(frames) - 1) / 4) * 4 + 1, 1, QUORVEL_MAX_FRAMES);
}

/** The frames of a length that somebody typed. */
export function quorvelFramesFromSeconds(seconds: unknown, fps: number): number {
  const rate = clampQuorvelFps(fps);
  const whole = isNumber(seconds) ? clamp(Math.round(seconds), 1, maxQuorvelSeconds(rate)) : 5;
  return snapQuorvelFrameCount(whole * rate);
}

/** The frames of a source film, which keeps its own count. */
export function quorvelFramesFromSourceSeconds(seconds: unknown, fps: number): number {
  const { min, max } = QUORVEL_LENGTH_LIMITS;
  return isNumber(seconds) && seconds > 0 ? clamp(Math.round(seconds * fps), min, max) : min;
}

function isNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}
