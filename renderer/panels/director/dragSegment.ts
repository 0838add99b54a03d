import {
  type LtxDirectorTimeline,
  moveDirectorAudioSegment,
  moveDirectorSegment,
  moveDirectorSegmentBoundary,
  resizeDirectorAudioSegment,
  resizeDirectorSegment,
  snapSegmentStart,
  timelineSnapPoints,
  trimDirectorAudioSegmentStart,
  trimDirectorSegmentStart,
} from '../../../common/generation';

/** What the hand holds: a whole segment, one of its edges, or the joint with the next one. */
export type DragPart = 'move' | 'left' | 'right' | 'joint';

export interface SegmentDrag {
  part: DragPart;
  segmentId: string;
  /** The other side of a joint. */
  rightId?: string;
  /** Frames of the timeline under the pointer, when it was pressed and now. */
  from: number;
  to: number;
}

/** What stays as it is while the hand moves. */
export interface DragSurroundings {
  frameRate: number;
  visibleFrames: number;
  outputFrames: number;
  playhead: number;
  /** How near an edge must come to a point to jump onto it. */
  snapFrames: number;
}

/**
 * The timeline as the drag leaves it. It is worked out from the one before the drag each time: nothing adds up, and what
 * others change meanwhile stays.
 */
export function dragSegment(
  timeline: LtxDirectorTimeline,
  { part, segmentId, rightId = '', from, to }: SegmentDrag,
  { frameRate, visibleFrames, outputFrames, playhead, snapFrames }: DragSurroundings,
): LtxDirectorTimeline {
  const all = [...timeline.segments, ...timeline.audioSegments];
  const segment = all.find(({ id }) => id === segmentId);
  if (!segment) return timeline;
  const isSound = segment.type === 'audio';
  // Both sides of a joint move with it.
  const others = all.filter(({ id }) => id !== segmentId && id !== rightId);
  const points = timelineSnapPoints(outputFrames, others, [Math.round(playhead)]);
  const snap = (frame: number, length = 0) => snapSegmentStart(frame, length, points, snapFrames);

  const { start, length } = segment;
  const delta = Math.round(to - from);
  if (part === 'move') {
    const wanted = start + delta;
    const snapped = snap(wanted, length);
    const move = isSound ? moveDirectorAudioSegment : moveDirectorSegment;
    return move(timeline, frameRate, segmentId, snapped, to + snapped - wanted, visibleFrames);
  }
  if (part === 'left') {
    const trim = isSound ? trimDirectorAudioSegmentStart : trimDirectorSegmentStart;
    return trim(timeline, frameRate, segmentId, snap(start + delta));
  }
  const end = snap(start + length + delta);
  if (part === 'joint') return moveDirectorSegmentBoundary(timeline, frameRate, segmentId, rightId, end);
  const resize = isSound ? resizeDirectorAudioSegment : resizeDirectorSegment;
  return resize(timeline, frameRate, segmentId, end - start);
}
