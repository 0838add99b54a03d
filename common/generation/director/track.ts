// Rules for one track. They ask only for places, and give back the very objects that did not move.

/** No hand makes a segment shorter than this. */
export const MIN_SEGMENT_FRAMES = 6;

export interface TrackSegment {
  id: string;
  start: number;
  length: number;
}

export function endOf({ start, length }: Pick<TrackSegment, 'start' | 'length'>): number {
  return start + length;
}

export function inTrackOrder<Segment extends Pick<TrackSegment, 'start'>>(
  track: readonly Segment[],
): Segment[] {
  return track.toSorted((a, b) => a.start - b.start);
}

/**
 * Puts a dragged segment where the pointer is, between its neighbours there. They give way when the gap is too
 * narrow. Nothing ends after `limit` as long as the track fits.
 */
export function repositionTrackSegment<Segment extends TrackSegment>(
  track: Segment[],
  id: string,
  drag: { wantedStart: number; pointerFrame: number; limit: number },
): Segment[] {
  const dragged = track.find((segment) => segment.id === id);
  if (!dragged) return track;
  const { wantedStart, pointerFrame, limit } = drag;
  const others = inTrackOrder(track.filter((segment) => segment !== dragged));
  const next = others.findIndex((other) => other.start + other.length / 2 > pointerFrame);
  const place = next < 0 ? others.length : next;
  const before = others.slice(0, place);
  const after = others.slice(place);

  const gapStart = before.length > 0 ? endOf(before.at(-1)!) : 0;
  const gapEnd = after[0]?.start ?? limit;
  const room = gapEnd - gapStart - dragged.length;
  const held = clamp(wantedStart, 0, limit - dragged.length);
  const start = room >= 0 ? clamp(held, gapStart, gapStart + room) : gapStart + room / 2;

  const moved = startingAt(dragged, start);
  const earlier = pushLeft(before, start);
  const later = pushRight(after, endOf(moved));
  // Pushed out at the end, the track closes up to the left; pushed out at the start, it wins over the limit.
  return pushRight(pushLeft([...earlier, moved, ...later], limit), 0);
}

/** The first place that is wide enough, else behind everything. */
export function firstFreeStart(track: readonly TrackSegment[], length: number): number {
  let cursor = 0;
  for (const segment of inTrackOrder(track)) {
    if (cursor + length <= segment.start) return cursor;
    cursor = Math.max(cursor, endOf(segment));
  }
  return cursor;
}

export interface TimelineGap {
  frameStart: number;
  frameEnd: number;
}

/** The free stretches up to `totalFrames`. */
export function timelineGaps(track: readonly TrackSegment[], totalFrames: number): TimelineGap[] {
  const gaps: TimelineGap[] = [];
  let cursor = 0;
  for (const segment of inTrackOrder(track)) {
    if (segment.start > cursor) gaps.push({ frameStart: cursor, frameEnd: segment.start });
    cursor = Math.max(cursor, endOf(segment));
  }
  if (cursor < totalFrames) gaps.push({ frameStart: cursor, frameEnd: totalFrames });
  return gaps;
}

export interface SegmentBoundary {
  leftId: string;
  rightId: string;
  boundary: number;
}

/** Where two segments touch, and so can be moved against each other. */
export function segmentBoundaries(track: readonly TrackSegment[]): SegmentBoundary[] {
  const sorted = inTrackOrder(track);
  return sorted.flatMap((right, index) => {
    const left = sorted[index - 1];
    return left && endOf(left) === right.start
      ? [{ leftId: left.id, rightId: right.id, boundary: right.start }]
      : [];
  });
}

/** When the two cross, the lower bound wins. */
export function clamp(value: number, lowest: number, highest: number): number {
  return Math.max(lowest, Math.min(value, highest));
}

function startingAt<Segment extends TrackSegment>(segment: Segment, start: number): Segment {
  return segment.start === start ? segment : { ...segment, start };
}

/** Moves segments to the left as far as needed to end before `bound`, one behind the other. */
function pushLeft<Segment extends TrackSegment>(segments: readonly Segment[], bound: number): Segment[] {
  let latestEnd = bound;
  return segments
    .toReversed()
    .map((segment) => {
      const moved = startingAt(segment, Math.min(segment.start, latestEnd - segment.length));
      latestEnd = moved.start;
      return moved;
    })
    .toReversed();
}

function pushRight<Segment extends TrackSegment>(segments: readonly Segment[], bound: number): Segment[] {
  let earliestStart = bound;
  return segments.map((segment) => {
    const moved = startingAt(segment, Math.max(segment.start, earliestStart));
    earliestStart = endOf(moved);
    return moved;
  });
}
