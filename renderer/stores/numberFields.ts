/** The nearest whole number within the bounds. */
export function roundAndClamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, Math.round(value)));
}

/** Seconds of a generated sound effect. */
export const AI_SFX_MIN_DURATION = 1;
export const AI_SFX_MAX_DURATION = 30;
export const AI_SFX_DEFAULT_DURATION = 10;
