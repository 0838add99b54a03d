export type SnapStrategy = 'nearest' | 'next' | 'prev' | 'nearest_onset';

export interface SnappedTime {
  inputSec: number;
  outputSec: number;
  deltaSec: number;
  /** Its place among the beats in their order in time. */
  matchedBeatIndex: number | null;
  /** It stays where it was; `warning` says why. */
  skipped: boolean;
  warning?: string;
}

/** A cut as near to a beat as this counts as on it, and moves on to another one. */
const ON_BEAT_SEC = 0.05;

/** Moves times, in seconds, onto the beats or the onsets. */
export function snapTimesToBeats(
  times: readonly number[],
  grid: { beats: readonly number[]; onsets: readonly number[] },
  strategy: SnapStrategy,
  maxDeltaSec = Number.POSITIVE_INFINITY,
): SnappedTime[] {
  const beats = [...(strategy === 'nearest_onset' ? grid.onsets : grid.beats)].sort((a, b) => a - b);
  return times.map((inputSec) => {
    const skip = (warning: string) => {
      return { inputSec, outputSec: inputSec, deltaSec: 0, matchedBeatIndex: null, skipped: true, warning };
    };
    if (beats.length === 0) return skip('empty beat grid');
    const index = findBeat(beats, inputSec, strategy);
    const outputSec = beats[index];
    if (outputSec === undefined) return skip(`no beat ${strategy === 'next' ? 'after' : 'before'} time`);
    const deltaSec = outputSec - inputSec;
    if (Math.abs(deltaSec) > maxDeltaSec) return skip('delta exceeds maxDeltaSec');
    return { inputSec, outputSec, deltaSec, matchedBeatIndex: index, skipped: false };
  });
}

/** -1 for none. Of two that are equally near the earlier one wins. */
function findBeat(beats: number[], time: number, strategy: SnapStrategy): number {
  if (strategy === 'next') return beats.findIndex((beat) => beat > time + ON_BEAT_SEC);
  if (strategy === 'prev') return beats.findLastIndex((beat) => beat < time - ON_BEAT_SEC);
  const distances = beats.map((beat) => Math.abs(beat - time));
  return distances.indexOf(distances.reduce((least, distance) => Math.min(least, distance)));
}
