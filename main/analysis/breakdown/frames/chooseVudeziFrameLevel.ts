import type { VudeziGoal } from '../../../../common/breakdown';

/** How closely a film of half a minute or more is looked at, from 1 to 3; clips and long ones have rates of their own. */
export type FrameLevel = 1 | 2 | 3;

export function chooseVudeziFrameLevel(cutsPerMinute: number, goals: readonly VudeziGoal[]): FrameLevel {
  const needsDetail = goals.includes('full') || goals.includes('hook');
  if (cutsPerMinute >= (needsDetail ? 8 : 20)) return 3;
  return goals.length === 1 && goals[0] === 'hook' ? 1 : 2;
}

/**
 * Seconds between two frames. A film between half a minute and 90 seconds needs its level for that; others have their
 * interval without.
 */
export function getFrameInterval(duration: number, level: FrameLevel): number;
export function getFrameInterval(duration: number, level?: FrameLevel): number | undefined;
export function getFrameInterval(duration: number, level?: FrameLevel): number | undefined {
  if (duration > 600) return 10;
  if (duration > 90) return 3;
  // Most shots of a clip are shorter than two seconds.
  if (duration > 0 && duration < 30) return 1;
  return level && { 1: 5, 2: 3, 3: 2 }[level];
}
