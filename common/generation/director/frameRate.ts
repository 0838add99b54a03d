/*
 * Keeps two records of where a segment lies in step: whole frames, which the tracks use, and
 * unrounded seconds beside them. After an edit the frames lead and the seconds are derived from
 * them; at a change of rate the seconds lead and the frames are rounded from them anew. Both ways
 * go through the main and the audio track and hand back the same objects wherever nothing changed,
 * while motionSegments pass through as they are.
 */
import { type LtxDirectorScalars, syncNormalRange, wholeFrames, withDirectorEndFields } from './scalars';
import type { DirectorAudioSegment, DirectorMainSegment, LtxDirectorTimeline } from './timeline';

type Segment = DirectorMainSegment | DirectorAudioSegment;

/** The timeline with each segment's place in seconds as well. Segments that have it right stay the same objects. */
export function refreshSecondsMirrors(timeline: LtxDirectorTimeline, frameRate: number): LtxDirectorTimeline {
  // Written as a negation so that NaN is refused too; dividing by 0 would fill the mirrors with
  // Infinity or NaN.
  if (!(frameRate > 0)) return timeline;
  return mapSegments(timeline, (segment) => withSeconds(segment, frameRate));
}

/** The film at another frame rate: what lay at a second still lies there, however often the rate changes. */
export function rescaleDirectorFrameRate<Scalars extends LtxDirectorScalars>(
  scalars: Scalars,
  timeline: LtxDirectorTimeline,
  newRate: number,
): { scalars: Scalars; timeline: LtxDirectorTimeline } {
  if (!(newRate > 0)) return { scalars, timeline };
  // Without a usable old rate the frames are read as if they already stood at the new one.
  const oldRate = scalars.frame_rate > 0 ? scalars.frame_rate : newRate;
  const rescaled = withDirectorEndFields({
    ...scalars,
    frame_rate: newRate,
    duration_frames: wholeFrames(scalars.duration_seconds * newRate),
    start_frame: Math.max(0, Math.round(scalars.start_second * newRate)),
  });
  const moved = mapSegments(timeline, (segment) => rescaleSegmentFrames(segment, oldRate, newRate));
  return { scalars: rescaled, timeline: syncNormalRange(moved, rescaled) };
}

/**
 * Only the frames are rounded; the seconds go along unrounded, so no error adds up. Frame 25 at 24
 * per second is 1.0417 s, which gives frame 10 at a rate of 10 and 25 again at 24; going back from
 * frame 10 alone would give 24.
 */
function rescaleSegmentFrames<Of extends Segment>(segment: Of, oldRate: number, newRate: number): Of {
  const known = secondsAreTrue(segment, oldRate) ? segment : withSeconds(segment, oldRate);
  const framesAt = (seconds = 0) => Math.round(seconds * newRate);
  const source = sourceFieldOf(known);
  return {
    ...known,
    start: framesAt(known._sSecs),
    length: wholeFrames((known._lSecs ?? 0) * newRate),
    ...(known._tSecs !== undefined && { trimStart: framesAt(known._tSecs) }),
    ...(source && known._dSecs !== undefined && { [source]: framesAt(known._dSecs) }),
  };
}

/** Somebody may have moved a segment in the file and left its seconds behind: then the frames count. */
function secondsAreTrue(segment: Segment, frameRate: number): boolean {
  // Rounding moves a place by half a frame at most, and raising a short length to one frame adds
  // less than one. A difference of a whole frame or more therefore means that the frames were
  // changed separately.
  const tells = (seconds: number | undefined, frames: number) =>
    seconds !== undefined && Math.abs(seconds * frameRate - frames) < 1;
  const { trimStart } = segment;
  return (
    tells(segment._sSecs, segment.start) &&
    tells(segment._lSecs, segment.length) &&
    (typeof trimStart !== 'number' || tells(segment._tSecs, trimStart))
  );
}

function withSeconds<Of extends Segment>(segment: Of, frameRate: number): Of {
  const source = sourceFieldOf(segment);
  const seconds = {
    _sSecs: segment.start / frameRate,
    _lSecs: segment.length / frameRate,
    ...(typeof segment.trimStart === 'number' && { _tSecs: segment.trimStart / frameRate }),
    ...(source && { _dSecs: Number(segment[source]) / frameRate }),
  };
  // Seconds that came from this same division compare equal, so a repeated call returns the
  // segment itself.
  const isTold = Object.entries(seconds).every(([name, value]) => segment[name] === value);
  return isTold ? segment : { ...segment, ...seconds };
}

function sourceFieldOf(segment: Segment) {
  const fields = ['audioDurationFrames', 'videoDurationFrames'] as const;
  return fields.find((field) => typeof segment[field] === 'number');
}

/** Lists in which nothing changed stay the same too. */
function mapSegments(
  timeline: LtxDirectorTimeline,
  change: <Of extends Segment>(segment: Of) => Of,
): LtxDirectorTimeline {
  const segments = mapKeeping(timeline.segments, change);
  const audioSegments = mapKeeping(timeline.audioSegments, change);
  const isSame = segments === timeline.segments && audioSegments === timeline.audioSegments;
  return isSame ? timeline : { ...timeline, segments, audioSegments };
}

function mapKeeping<Item>(items: Item[], change: (item: Item) => Item): Item[] {
  const changed = items.map(change);
  return changed.some((item, index) => item !== items[index]) ? changed : items;
}
