import type { QuorvelSourceSegment } from '../../canvas/nodes/data';
import { QuorvelStudioValidationError } from './QuorvelStudioValidationError';

// A long source video goes to the model in pieces. They follow each other in seconds of the source; a stretch
// between two of them, and one that is switched off, is not sent.

export const QUORVEL_MAX_SEGMENT_SECONDS = 10;
export const MIN_SOURCE_SEGMENT_EDGE_SECONDS = 1;
/** How far a cut may lie from where a piece should end. */
export const SCENE_SNAP_TOLERANCE_SECONDS = 3;
/** What measuring and cutting may be off by. */
export const SOURCE_SEGMENT_TOLERANCE_SECONDS = 0.05;
/** With which scenes are looked for. */
export const SOURCE_SCENE_SENSITIVITY = 20;

type Span = Pick<QuorvelSourceSegment, 'start' | 'end'>;

export function sourceSegmentLength({ start, end }: Span): number {
  return end - start;
}

export function isValidSourceSegmentLength(seconds: number): boolean {
  const longest = QUORVEL_MAX_SEGMENT_SECONDS + SOURCE_SEGMENT_TOLERANCE_SECONDS;
  return seconds >= MIN_SOURCE_SEGMENT_EDGE_SECONDS && isWithin(seconds, longest);
}

export function indexSourceSegments<Segment extends Span>(segments: readonly Segment[]) {
  return segments.map((segment, index) => ({ ...segment, index }));
}

/** As they are stored. */
export function stripSegmentIndexes(segments: readonly QuorvelSourceSegment[]): QuorvelSourceSegment[] {
  return segments.map(({ start, end, enabled }) => ({ start, end, enabled }));
}

/** The stored pieces, or the whole source as one. */
export function sourceSegmentsOrWhole(
  segments: readonly QuorvelSourceSegment[] | null | undefined,
  duration: number,
): QuorvelSourceSegment[] {
  return segments?.length ? [...segments] : splitSourceEvenly(duration, 1);
}

/** Never more pieces than can be sent, whatever number was typed. */
export function splitSourceEvenly(duration: number, count: number): QuorvelSourceSegment[] {
  if (!isDuration(duration)) return [];
  const most = Math.floor(duration / MIN_SOURCE_SEGMENT_EDGE_SECONDS);
  const pieces = Math.max(1, Math.min(most, Math.floor(count) || 1));
  return cutAt(
    duration,
    Array.from({ length: pieces - 1 }, (_, index) => ((index + 1) / pieces) * duration),
  );
}

export function snapToNearestCut(time: number, cuts: readonly number[], tolerance: number): number {
  const distance = (cut: number) => Math.abs(cut - time);
  const near = cuts.filter((cut) => distance(cut) <= tolerance);
  return near.length === 0 ? time : near.reduce((best, cut) => (distance(cut) < distance(best) ? cut : best));
}

/** Pieces of about the same length that end at cuts of the film where there are any. */
export function planSceneSnappedSegments(options: {
  totalDuration: number;
  maxSegmentSec: number;
  sceneBoundaries: readonly number[];
}): QuorvelSourceSegment[] {
  const { totalDuration, maxSegmentSec, sceneBoundaries } = options;
  const even = splitSourceEvenly(totalDuration, Math.ceil(totalDuration / maxSegmentSec));
  const ends = even.slice(0, -1).map(({ end }) => {
    return snapToNearestCut(end, sceneBoundaries, SCENE_SNAP_TOLERANCE_SECONDS);
  });
  if (ends.length === 0) return even;
  const pieces = cutAt(totalDuration, ends);
  const longest = maxSegmentSec + SOURCE_SEGMENT_TOLERANCE_SECONDS;
  const canBeSent = pieces.every((piece) => {
    const length = sourceSegmentLength(piece);
    return length >= MIN_SOURCE_SEGMENT_EDGE_SECONDS && isWithin(length, longest);
  });
  return canBeSent ? pieces : even;
}

/** Splits the piece that holds this time, unless a part would be too short to send. */
export function splitSourceSegmentAt(segments: QuorvelSourceSegment[], time: number): QuorvelSourceSegment[] {
  const sorted = inOrder(segments);
  const edge = MIN_SOURCE_SEGMENT_EDGE_SECONDS;
  const hit = sorted.findIndex(({ start, end }) => start + edge < time && time < end - edge);
  const segment = sorted[hit];
  if (!segment) return segments;
  return sorted.toSpliced(hit, 1, { ...segment, end: time }, { ...segment, start: time });
}

/** Moves the joint before the piece of this index. */
export function moveSourceSegmentBoundary(
  segments: QuorvelSourceSegment[],
  index: number,
  time: number,
): QuorvelSourceSegment[] {
  const [before, after] = [segments[index - 1], segments[index]];
  if (!before || !after) return segments;
  const edge = MIN_SOURCE_SEGMENT_EDGE_SECONDS;
  const joint = Math.min(after.end - edge, Math.max(before.start + edge, time));
  return segments.toSpliced(index - 1, 2, { ...before, end: joint }, { ...after, start: joint });
}

/** Raises what is wrong with the pieces; `duration` is that of the source, once it has been measured. */
export function validateSourceSegments(
  segments: readonly QuorvelSourceSegment[] | null | undefined,
  duration?: number,
): void {
  if (!segments?.length) return;
  if (!segments.some(({ enabled }) => enabled)) {
    throw new QuorvelStudioValidationError('NO_ENABLED_SOURCE_SEGMENTS');
  }
  const tolerance = SOURCE_SEGMENT_TOLERANCE_SECONDS;
  const sorted = inOrder(segments);
  sorted.forEach((segment, index) => {
    if (!(segment.end > segment.start)) throw invalid();
    if (!isValidSourceSegmentLength(sourceSegmentLength(segment))) {
      throw new QuorvelStudioValidationError(
        'SOURCE_SEGMENT_TOO_LONG',
        'Each segment must be between 1 and 10 seconds',
      );
    }
    const before = sorted[index - 1];
    if (before && !isWithin(before.end - segment.start, tolerance)) throw invalid();
  });
  if (!isDuration(duration)) return;
  const [first, last] = [sorted[0], sorted.at(-1)];
  const coversAll =
    first && last && isWithin(first.start, tolerance) && isWithin(Math.abs(last.end - duration), tolerance);
  if (!coversAll) throw invalid();
}

function cutAt(duration: number, ends: readonly number[]): QuorvelSourceSegment[] {
  return [...ends, duration].map((end, index) => ({ start: ends[index - 1] ?? 0, end, enabled: true }));
}

function inOrder<Segment extends Span>(segments: readonly Segment[]): Segment[] {
  return segments.toSorted((a, b) => a.start - b.start);
}

function isDuration(seconds: number | undefined): seconds is number {
  return Number.isFinite(seconds) && Number(seconds) > 0;
}

/** Without the dust that subtracting leaves: 5 - 4.95 is a little more than 0.05. */
function isWithin(value: number, limit: number): boolean {
  return value <= limit + 1e-9;
}

function invalid(): QuorvelStudioValidationError {
  return new QuorvelStudioValidationError('INVALID_SOURCE_SEGMENTS');
}
