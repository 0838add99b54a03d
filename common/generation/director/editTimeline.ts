import { refreshSecondsMirrors } from './frameRate';
import type { DirectorAudioSegment, DirectorMainSegment, LtxDirectorTimeline } from './timeline';
import { clamp, endOf, inTrackOrder, MIN_SEGMENT_FRAMES, repositionTrackSegment } from './track';

// What a hand does to a timeline. Each step gives a new one in which every segment that was not touched is the
// same object, so that only what moved is drawn again.

type Segment = DirectorMainSegment | DirectorAudioSegment;
type TrackName = 'segments' | 'audioSegments';

export const moveDirectorSegment = moveOn('segments');
export const moveDirectorAudioSegment = moveOn('audioSegments');
/** Drags the right edge. */
export const resizeDirectorSegment = resizeOn('segments');
export const resizeDirectorAudioSegment = resizeOn('audioSegments');
/** Drags the left edge; a film or a sound begins later or earlier in its source. */
export const trimDirectorSegmentStart = trimOn('segments');
export const trimDirectorAudioSegmentStart = trimOn('audioSegments');

/** Moves the joint of two segments, of which one grows as the other shrinks. */
export function moveDirectorSegmentBoundary(
  timeline: LtxDirectorTimeline,
  frameRate: number,
  leftId: string,
  rightId: string,
  wantedBoundary: number,
): LtxDirectorTimeline {
  const left = timeline.segments.find(({ id }) => id === leftId);
  const right = timeline.segments.find(({ id }) => id === rightId);
  if (!left || !right) return timeline;
  const end = endOf(right);
  const lowest = Math.max(left.start + MIN_SEGMENT_FRAMES, earliestStartOf(right));
  const highest = Math.min(end - MIN_SEGMENT_FRAMES, left.start + sourceLengthOf(left));
  if (lowest > highest) return timeline;
  const boundary = Math.round(clamp(wantedBoundary, lowest, highest));
  if (boundary === endOf(left) && boundary === right.start) return timeline;
  const segments = timeline.segments.map((segment) => {
    if (segment === left) return { ...left, length: boundary - left.start };
    return segment === right ? startingAtFrame(right, boundary) : segment;
  });
  return refreshSecondsMirrors({ ...timeline, segments }, frameRate);
}

/** Wherever it lies. */
export function removeDirectorSegment(timeline: LtxDirectorTimeline, id: string): LtxDirectorTimeline {
  const without = <Of extends Segment>(track: Of[]) =>
    track.some((segment) => segment.id === id) ? track.filter((segment) => segment.id !== id) : track;
  return {
    ...timeline,
    segments: without(timeline.segments),
    audioSegments: without(timeline.audioSegments),
  };
}

function moveOn(name: TrackName) {
  return (
    timeline: LtxDirectorTimeline,
    frameRate: number,
    id: string,
    wantedStart: number,
    pointerFrame: number,
    /** What the dock shows: a drag may go behind the end of the film, but not out of sight. */
    limit: number,
  ) =>
    changeTrack(timeline, name, frameRate, (track) =>
      repositionTrackSegment(track, id, { wantedStart, pointerFrame, limit }),
    );
}

function resizeOn(name: TrackName) {
  return (timeline: LtxDirectorTimeline, frameRate: number, id: string, wantedLength: number) =>
    changeSegment(timeline, name, frameRate, id, (segment, { next }) => {
      const room = next ? next.start - segment.start : Number.POSITIVE_INFINITY;
      const length = clamp(wantedLength, MIN_SEGMENT_FRAMES, Math.min(room, sourceLengthOf(segment)));
      return length === segment.length ? segment : { ...segment, length };
    });
}

function trimOn(name: TrackName) {
  return (timeline: LtxDirectorTimeline, frameRate: number, id: string, wantedStart: number) =>
    changeSegment(timeline, name, frameRate, id, (segment, { previous }) => {
      // One that reaches under its neighbour already keeps its place: behind that neighbour's end nothing may be left.
      const neighbour = Math.min(previous ? endOf(previous) : 0, segment.start);
      const lowest = Math.max(neighbour, earliestStartOf(segment));
      return startingAtFrame(segment, clamp(wantedStart, lowest, endOf(segment) - MIN_SEGMENT_FRAMES));
    });
}

function changeSegment(
  timeline: LtxDirectorTimeline,
  name: TrackName,
  frameRate: number,
  id: string,
  change: (segment: Segment, neighbours: { previous?: Segment; next?: Segment }) => Segment,
): LtxDirectorTimeline {
  return changeTrack(timeline, name, frameRate, (track) => {
    const sorted = inTrackOrder(track);
    const at = sorted.findIndex((segment) => segment.id === id);
    const segment = sorted[at];
    if (!segment) return track;
    const changed = change(segment, { previous: sorted[at - 1], next: sorted[at + 1] });
    return track.map((other) => (other === segment ? changed : other));
  });
}

function changeTrack(
  timeline: LtxDirectorTimeline,
  name: TrackName,
  frameRate: number,
  change: (track: Segment[]) => Segment[],
): LtxDirectorTimeline {
  const track: Segment[] = timeline[name];
  const changed = change(track);
  // A pointer moves many times within one frame.
  if (changed.every((segment, index) => segment === track[index])) return timeline;
  return refreshSecondsMirrors({ ...timeline, [name]: changed }, frameRate);
}

/** The end stays. A source goes along, so that each frame of it stays where it was. */
function startingAtFrame<Of extends Segment>(segment: Of, start: number): Of {
  if (start === segment.start) return segment;
  const trimStart = trimOf(segment) + start - segment.start;
  return {
    ...segment,
    start,
    length: endOf(segment) - start,
    ...(hasSource(segment) && { trimStart }),
  };
}

function earliestStartOf(segment: Segment): number {
  return hasSource(segment) ? segment.start - trimOf(segment) : Number.NEGATIVE_INFINITY;
}

/** The frames that a film or a sound still has from its first shown one on. */
function sourceLengthOf(segment: Segment): number {
  const frames =
    segment.type === 'video'
      ? segment.videoDurationFrames
      : segment.type === 'audio'
        ? segment.audioDurationFrames
        : undefined;
  return typeof frames === 'number' ? frames - trimOf(segment) : Number.POSITIVE_INFINITY;
}

function trimOf(segment: Segment): number {
  return typeof segment.trimStart === 'number' ? segment.trimStart : 0;
}

function hasSource({ type }: Segment): boolean {
  return type === 'video' || type === 'audio';
}
