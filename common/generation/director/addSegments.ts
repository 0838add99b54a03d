/*
 * Turns a media file or an empty text into a segment and hands back the node data with it. The
 * append functions search the first free start, the others take the place from the caller, and
 * both ways meet in insertMainSegment or insertAudioSegment, which give the id, round the place
 * and keep the track in order. From there withTimeline brings the length of the film, the seconds
 * and the normal range in line with the new segment. Changes that move nothing, such as a new
 * prompt, skip that last step.
 */
import type { LtxDirectorNodeData } from '../../canvas/nodes/data';
import { refreshSecondsMirrors } from './frameRate';
import { extendDirectorDuration, syncNormalRange, wholeFrames } from './scalars';
import type { DirectorAudioSegment, DirectorMainSegment, LtxDirectorTimeline } from './timeline';
import { endOf, firstFreeStart, inTrackOrder } from './track';

// Additions to a director node. The film grows when something is put behind its end.

export interface DirectorMedia {
  assetUrl: string;
  fileName?: string;
  /** Bytes. */
  fileSize?: number;
}
/** Frames are absent where a file could not be measured. */
export type DirectorVideoMedia = DirectorMedia & { videoDurationFrames?: number };
export type DirectorAudioMedia = DirectorMedia & { audioDurationFrames?: number; waveformPeaks?: number[] };

type NewMainSegment =
  { type: 'text' } | ({ type: 'image' } & DirectorMedia) | ({ type: 'video' } & DirectorVideoMedia);

/** "seg" on the main track, "aud" on the audio track. */
export function newTimelineSegmentId(prefix: 'seg' | 'aud'): string {
  // The number stays below 36 ** 5, so it has at most five characters in base 36, and padding
  // keeps the width: 35 becomes "0000z". It tells apart ids made within the same millisecond;
  // nothing compares them with the ids already on the track.
  const random = Math.floor(Math.random() * 36 ** 5).toString(36);
  return `${prefix}_${Date.now().toString(36)}_${random.padStart(5, '0')}`;
}

export function appendDirectorTextSegment(data: LtxDirectorNodeData): LtxDirectorNodeData {
  return appendMainSegment(data, { type: 'text' });
}

export function appendDirectorImageSegment(
  data: LtxDirectorNodeData,
  media: DirectorMedia,
): LtxDirectorNodeData {
  return appendMainSegment(data, { type: 'image', ...media });
}

export function appendDirectorVideoSegment(
  data: LtxDirectorNodeData,
  media: DirectorVideoMedia,
): LtxDirectorNodeData {
  return appendMainSegment(data, { type: 'video', ...media });
}

export function appendDirectorAudioSegment(
  data: LtxDirectorNodeData,
  media: DirectorAudioMedia,
): LtxDirectorNodeData {
  // The length is settled before the search, because the free place has to hold exactly what is
  // then inserted.
  const length = lengthOf(data, media.audioDurationFrames);
  return insertAudioSegment(data, media, firstFreeStart(data.timelineData.audioSegments, length), length);
}

export function insertDirectorTextSegmentInGap(
  data: LtxDirectorNodeData,
  frameStart: number,
  frameEnd: number,
): LtxDirectorNodeData {
  // The end is the first frame behind the gap, so a gap from 88 to 96 gives 8 frames.
  return insertMainSegment(data, { type: 'text' }, frameStart, frameEnd - frameStart);
}

export function insertDirectorImageSegmentInGap(
  data: LtxDirectorNodeData,
  media: DirectorMedia,
  frameStart: number,
  frameEnd: number,
): LtxDirectorNodeData {
  return insertMainSegment(data, { type: 'image', ...media }, frameStart, frameEnd - frameStart);
}

/** In its whole length, which may reach over the segment behind it. */
export function insertDirectorVideoSegmentAt(
  data: LtxDirectorNodeData,
  media: DirectorVideoMedia,
  frameStart: number,
): LtxDirectorNodeData {
  const length = lengthOf(data, media.videoDurationFrames);
  return insertMainSegment(data, { type: 'video', ...media }, frameStart, length);
}

export function insertDirectorAudioSegmentAt(
  data: LtxDirectorNodeData,
  media: DirectorAudioMedia,
  frameStart: number,
): LtxDirectorNodeData {
  return insertAudioSegment(data, media, frameStart, lengthOf(data, media.audioDurationFrames));
}

/** Changes what a segment of the main track says, not where it lies. */
export function patchDirectorSegment(
  data: LtxDirectorNodeData,
  id: string,
  fields: { prompt?: string; guideStrength?: number; isEndFrame?: boolean },
): LtxDirectorNodeData {
  // An unknown id leaves every segment as it was. A field passed as undefined still overwrites the
  // stored one, so callers should leave out what they do not mean to change.
  const segments = data.timelineData.segments.map((segment) =>
    segment.id === id ? { ...segment, ...fields } : segment,
  );
  return { ...data, timelineData: { ...data.timelineData, segments } };
}

export function setDirectorInpaintAudio(data: LtxDirectorNodeData, isOn: boolean): LtxDirectorNodeData {
  return { ...data, timelineData: { ...data.timelineData, inpaint_audio: isOn } };
}

function appendMainSegment(data: LtxDirectorNodeData, segment: NewMainSegment): LtxDirectorNodeData {
  // Only a video brings a length of its own; a text or a picture gets one second, 24 frames at a
  // rate of 24.
  const length = lengthOf(data, segment.type === 'video' ? segment.videoDurationFrames : undefined);
  return insertMainSegment(data, segment, firstFreeStart(data.timelineData.segments, length), length);
}

function insertMainSegment(
  data: LtxDirectorNodeData,
  segment: NewMainSegment,
  start: number,
  length: number,
): LtxDirectorNodeData {
  // The rounded place is used for the segment and for the end the film must reach, so the two
  // cannot differ by a frame.
  const place = placeOf(start, length);
  // The fields for a video come after the spread of the segment, so that an undefined length from
  // the caller is replaced by the length on the track. Without a measured source the clip counts
  // as exactly as long as its segment.
  const added: DirectorMainSegment = {
    id: newTimelineSegmentId('seg'),
    ...place,
    prompt: '',
    ...segment,
    ...(segment.type === 'video' && {
      trimStart: 0,
      videoDurationFrames: segment.videoDurationFrames ?? place.length,
    }),
  };
  const { timelineData } = data;
  return withTimeline(data, endOf(place), {
    ...timelineData,
    segments: inTrackOrder([...timelineData.segments, added]),
  });
}

function insertAudioSegment(
  data: LtxDirectorNodeData,
  media: DirectorAudioMedia,
  start: number,
  length: number,
): LtxDirectorNodeData {
  const place = placeOf(start, length);
  // The two fallbacks stand behind the spread of the media for the same reason: an undefined value
  // in it would otherwise win. A sound without peaks gets an empty list.
  const added: DirectorAudioSegment = {
    id: newTimelineSegmentId('aud'),
    type: 'audio',
    ...place,
    trimStart: 0,
    ...media,
    audioDurationFrames: media.audioDurationFrames ?? place.length,
    waveformPeaks: media.waveformPeaks ?? [],
  };
  const { timelineData } = data;
  // Adding a sound also switches custom audio on, whatever the node said before.
  return withTimeline({ ...data, use_custom_audio: true }, endOf(place), {
    ...timelineData,
    audioSegments: inTrackOrder([...timelineData.audioSegments, added]),
  });
}

function withTimeline(
  data: LtxDirectorNodeData,
  endFrame: number,
  timeline: LtxDirectorTimeline,
): LtxDirectorNodeData {
  // The film has to grow first, since the normal range is synchronised with the grown scalars. A
  // segment that ends at 180 in a film of 120 frames makes both of them 180.
  const grown = extendDirectorDuration(data, endFrame);
  const timelineData = syncNormalRange(refreshSecondsMirrors(timeline, grown.frame_rate), grown);
  return { ...grown, timelineData };
}

function placeOf(start: number, length: number) {
  // A start of -3.2 becomes 0 and one of 10.4 becomes 10; there is no upper limit, because the
  // film grows instead.
  return { start: Math.max(0, Math.round(start)), length: wholeFrames(length) };
}

/** A second, where no source says otherwise. */
function lengthOf({ frame_rate }: LtxDirectorNodeData, sourceFrames = 0): number {
  // A source length of zero or less counts as not measured. The lower limit of 1 keeps a segment
  // from vanishing at a frame rate below one.
  return sourceFrames > 0 ? wholeFrames(sourceFrames) : Math.max(1, frame_rate);
}
