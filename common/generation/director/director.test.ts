/*
 * Follows a director's film through its life: filled, moved, trimmed, paced anew, repaired from
 * storage, checked, and built from a storyboard. Small builders make the segments, and a track is
 * compared as one line of text, so a failure shows the whole track at once. Where a case sets no
 * other rate, 24 frames make a second, and a new film has 120 frames, or five seconds. The numbers
 * are chosen so that each limit, rounding or order of precedence shows in the result.
 */
import { expect, test } from 'vitest';
import {
  appendDirectorAudioSegment,
  appendDirectorTextSegment,
  appendDirectorVideoSegment,
  applyBuiltTimeline,
  buildTimelineFromShots,
  collectStoryboardShotInputs,
  createDirectorNodeData,
  type DirectorAudioSegment,
  type DirectorMainSegment,
  defaultDirectorScalars,
  defaultDirectorTimeline,
  insertDirectorVideoSegmentAt,
  type LtxDirectorTimeline,
  ltxDirectorScalarsSchema,
  ltxDirectorTimelineSchema,
  moveDirectorSegment,
  moveDirectorSegmentBoundary,
  normalizeDirectorNodeData,
  removeDirectorSegment,
  rescaleDirectorFrameRate,
  resizeDirectorSegment,
  segmentBoundaries,
  setDirectorDurationFrames,
  setDirectorDurationSeconds,
  snapSegmentStart,
  snapThresholdFrames,
  timelineGaps,
  timelineVisibleFrames,
  trimDirectorAudioSegmentStart,
  trimDirectorSegmentStart,
  validateLtxDirectorRequest,
} from '.';

const text = (id: string, start: number, length: number): DirectorMainSegment => ({
  id,
  type: 'text',
  start,
  length,
  prompt: '',
});
/**
 * The source has 200 frames, of which the first trimStart are skipped; with a trim of 10, 190 are
 * left to show.
 */
const video = (id: string, start: number, length: number, trimStart: number): DirectorMainSegment => ({
  ...text(id, start, length),
  type: 'video',
  trimStart,
  videoDurationFrames: 200,
});
const sound = (id: string, start: number, length: number): DirectorAudioSegment => ({
  id,
  type: 'audio',
  start,
  length,
  trimStart: 0,
  assetUrl: 'asset://p/a.wav',
});
/**
 * The segments are taken as given, neither sorted nor furnished with their seconds.
 */
const film = (...segments: DirectorMainSegment[]): LtxDirectorTimeline => ({
  ...defaultDirectorTimeline(),
  segments,
});
/**
 * The second number is the first frame behind the segment: start 48 and length 48 read "48-96".
 * Neighbours that touch therefore share a number.
 */
const places = (track: { id: string; start: number; length: number }[]) =>
  track.map(({ id, start, length }) => `${id} ${start}-${start + length}`).join(', ');

// The two numbers are the wanted start and the pointer. At 110 the pointer is in the front half of
// b, so x goes before it, to 80-100. The gap of 10 frames between 80 and 90 is too narrow for 20,
// so both neighbours give way by 5. Where a already starts at 0, b alone moves, by the full 10.
test.each([
  ['into a gap', [text('a', 0, 20), text('b', 100, 20)], 55, 60, 'a 0-20, x 55-75, b 100-120'],
  ['over the head of the next one', [text('b', 100, 48)], 95, 110, 'x 80-100, b 100-148'],
  [
    'into a gap too narrow for it',
    [text('a', 30, 50), text('b', 90, 40)],
    82,
    85,
    'a 25-75, x 75-95, b 95-135',
  ],
  [
    'where there is no room to the left',
    [text('a', 0, 50), text('b', 60, 40)],
    52,
    55,
    'a 0-50, x 50-70, b 70-110',
  ],
  ['behind the end of what is shown', [text('a', 0, 120)], 500, 490, 'a 0-120, x 180-200'],
  [
    'on a track that is too full',
    [text('a', 0, 120), text('b', 120, 100)],
    500,
    230,
    'a 0-120, b 120-220, x 220-240',
  ],
])('a segment is dropped %s', (_, others, wanted, pointer, expected) => {
  // The dragged segment starts out at 400, behind all the others, so its old place is in nobody's
  // way. The last argument ends what is shown: a drop at 500 comes to lie at 180-200, unless the
  // track is filled beyond that, and then x follows its last segment at 220.
  const moved = moveDirectorSegment(film(...others, text('x', 400, 20)), 24, 'x', wanted, pointer, 200);
  expect(places(moved.segments)).toBe(expected);
});

test('only what a hand has moved is a new object', () => {
  const before = appendDirectorTextSegment(
    appendDirectorTextSegment(createDirectorNodeData({ label: '', aspectRatio: '16:9' })),
  ).timelineData;
  const [first, second] = before.segments;
  // The two texts lie at 0-24 and 24-48, and the second has no neighbour behind it, so growing to
  // 40 touches nothing else. The checks use toBe because toEqual would accept a copy as well.
  const after = resizeDirectorSegment(before, 24, second!.id, 40);
  expect(after.segments[0]).toBe(first);
  expect(after.audioSegments).toBe(before.audioSegments);
  // The seconds kept beside the frames must follow the new length.
  expect(after.segments[1]).toMatchObject({ length: 40, _lSecs: 40 / 24 });
  // A gesture without effect returns the very same timeline, so comparing the objects is enough to
  // see that nothing has changed.
  expect(resizeDirectorSegment(after, 24, second!.id, 40)).toBe(after);
});

/**
 * The clip v starts at 48 and skips 10 frames, so the first frame of its source would lie at 38.
 * It touches a, but leaves 3 frames free before b. All rows work on this one film, which holds
 * only as long as each function returns a new one.
 */
const clip = film(text('a', 0, 48), video('v', 48, 48, 10), text('b', 99, 20));
// No segment gets shorter than 6 frames here: a stops at 0-6, and v, begun at 95, stops at 90.
// Growing v by its end halts at b, which gives 51 frames instead of 90. A boundary at 60.4 is
// rounded to 60, and one pulled to 0 stops at 38, where the source has no earlier frame to show.
test.each([
  ['shortened', resizeDirectorSegment(clip, 24, 'a', 2), 'a 0-6, v 48-96, b 99-119'],
  ['lengthened up to its neighbour', resizeDirectorSegment(clip, 24, 'v', 90), 'a 0-48, v 48-99, b 99-119'],
  ['lengthened without a neighbour', resizeDirectorSegment(clip, 24, 'b', 500), 'a 0-48, v 48-96, b 99-599'],
  ['begun later', trimDirectorSegmentStart(clip, 24, 'v', 53), 'a 0-48, v 53-96, b 99-119'],
  ['begun too late', trimDirectorSegmentStart(clip, 24, 'v', 95), 'a 0-48, v 90-96, b 99-119'],
  ['begun under its neighbour', trimDirectorSegmentStart(clip, 24, 'v', 3), 'a 0-48, v 48-96, b 99-119'],
  ['rolled', moveDirectorSegmentBoundary(clip, 24, 'a', 'v', 60.4), 'a 0-60, v 60-96, b 99-119'],
  [
    'rolled before its source',
    moveDirectorSegmentBoundary(clip, 24, 'a', 'v', 0),
    'a 0-38, v 38-96, b 99-119',
  ],
])('a segment is %s', (_, timeline, expected) => {
  expect(places(timeline.segments)).toBe(expected);
  // With v at 53 the trim must be 15, at 60 it is 22, and at 38 it is 0. Rows that leave the start
  // at 48 expect the old 10.
  const [, filmed] = timeline.segments;
  // Each picture of the source stays where it was.
  expect(filmed).toMatchObject({ trimStart: filmed!.start - 38 });
});

test('a sound that lies under a longer one can be trimmed and keeps a length', () => {
  // The short sound, 60-132, lies wholly under the long one, which ends at 144. If that end were
  // its limit on the left, 132 - 144 = -12 frames would remain; instead it starts at 100 and keeps
  // 32.
  const timeline = { ...film(), audioSegments: [sound('long', 0, 144), sound('short', 60, 72)] };
  const trimmed = trimDirectorAudioSegmentStart(timeline, 24, 'short', 100);
  expect(places(trimmed.audioSegments)).toBe('long 0-144, short 100-132');
  // Removal takes an id of the audio track as well as one of the main track.
  expect(removeDirectorSegment(trimmed, 'long').audioSegments).toHaveLength(1);
});

test('what is put behind the end makes the film longer', () => {
  const media = { assetUrl: 'asset://p/v.mp4', videoDurationFrames: 100 };
  const data = createDirectorNodeData({ label: '', aspectRatio: '16:9' });
  // The clip ends at 80 + 100 = 180, beyond the 120 frames of a new film, and 180 / 24 is 7.5
  // seconds.
  const grown = insertDirectorVideoSegmentAt(data, media, 80);
  expect(grown).toMatchObject({
    duration_frames: 180,
    duration_seconds: 7.5,
    end_frame: 180,
    end_second: 7.5,
  });
  expect(grown.timelineData).toMatchObject({ normalDurationFrames: 180 });

  // Without a measured length the clip takes one second and fits into the free frames before 80,
  // so it becomes the first segment.
  const unmeasured = appendDirectorVideoSegment(grown, { assetUrl: 'asset://p/w.mp4' });
  expect(unmeasured.timelineData.segments[0]).toMatchObject({
    start: 0,
    length: 24,
    videoDurationFrames: 24,
  });
  // The audio track is still empty, so the sound ends at 48 and the film keeps its 180 frames.
  const heard = appendDirectorAudioSegment(unmeasured, {
    assetUrl: 'asset://p/a.wav',
    audioDurationFrames: 48,
  });
  expect(heard).toMatchObject({ use_custom_audio: true, duration_frames: 180 });
  expect(ltxDirectorTimelineSchema.safeParse(heard.timelineData).success).toBe(true);
});

test('a film comes back to its frames after any number of frame rates', () => {
  const timeline = film(text('a', 0, 11), video('v', 11, 37, 5));
  let state = { scalars: defaultDirectorScalars(), timeline };
  // Each round starts from the result of the one before. At 7 frames a second the 11 frames of a
  // shrink to 3, and counting back from those would give 10; only the seconds kept with the
  // segment can restore 11.
  for (const rate of [30, 25, 7, 24]) {
    state = rescaleDirectorFrameRate(state.scalars, state.timeline, rate);
  }
  expect(state.timeline).toMatchObject(timeline);
  expect(state.scalars).toEqual(defaultDirectorScalars());
});

test('a segment that was moved in the file stays there when the frame rate changes', () => {
  // At 12 frames a second the segment has its start stored in seconds too, as 0.
  const { timeline, scalars } = rescaleDirectorFrameRate(
    defaultDirectorScalars(),
    film(text('a', 0, 24)),
    12,
  );
  // Now the frames say 60 while the seconds still say 0. The frames must win: 60 frames at 12 are
  // 5 seconds, which is 120 at 24.
  const moved = { ...timeline, segments: [{ ...timeline.segments[0]!, start: 60 }] };
  expect(rescaleDirectorFrameRate(scalars, moved, 24).timeline.segments[0]).toMatchObject({ start: 120 });
});

// Usable seconds decide the frames: 12 * 24 = 288. Seconds of -1 are not usable, so 48 frames give
// 2 seconds. With neither, the default of 5 seconds holds at the stored rate: 5 * 30 = 150.
test.each([
  ['its seconds', { duration_seconds: 12 }, 12, 288],
  ['its frames', { duration_frames: 48, duration_seconds: -1 }, 2, 48],
  ['nothing but its pace', { frame_rate: 30 }, 5, 150],
])('a film of which somebody has written %s is as long in both', (_, stored, seconds, frames) => {
  const { duration_seconds, duration_frames, end_frame } = normalizeDirectorNodeData(stored);
  expect([duration_seconds, duration_frames, end_frame]).toEqual([seconds, frames, frames]);
});

test('seconds and frames of the film follow each other', () => {
  // The film starts a second in, so its ends must be counted from there and not from 0.
  const scalars = { ...defaultDirectorScalars(), start_frame: 24, start_second: 1 };
  // 0.01 seconds would be 0.24 frames, but a film has at least one, so it ends at 24 + 1. The
  // seconds stay as they were asked for.
  expect(setDirectorDurationSeconds(scalars, 0.01)).toMatchObject({
    duration_frames: 1,
    end_frame: 25,
    end_second: 1.01,
  });
  // 100 / 24 is kept to three decimals.
  expect(setDirectorDurationFrames(scalars, 100)).toMatchObject({
    duration_seconds: 4.167,
    end_second: 5.167,
  });
});

test('what the dock draws between the segments', () => {
  // The track is deliberately out of order. Only a and b touch, at 48, so they alone share a
  // boundary; b ends at 88, which leaves a gap before c and another from 100 to the end of the
  // film.
  const track = [text('c', 96, 4), text('a', 0, 48), text('b', 48, 40)];
  expect(segmentBoundaries(track)).toEqual([{ leftId: 'a', rightId: 'b', boundary: 48 }]);
  expect(timelineGaps(track, 120)).toEqual([
    { frameStart: 88, frameEnd: 96 },
    { frameStart: 100, frameEnd: 120 },
  ]);
  // With the last segment ending at 100 the view runs on to 130; with it ending at 80 the 120
  // frames of the film decide.
  expect(timelineVisibleFrames(film(...track), 120)).toBe(130);
  expect(timelineVisibleFrames(film(text('a', 0, 80)), 120)).toBe(120);
});

// The segment is 30 long and the threshold 3.6. A start at 97 is 3 away from 100. A start at 51
// puts the end at 81, 1 away from 80, so the start becomes 50. At 96.3 the distance to 100 is 3.7,
// just too much.
test.each([
  [97, 100], // the start is near
  [51, 50], // the end is near
  [96.3, 96.3], // nothing is near enough
])('a start at %s snaps to %s', (start, expected) => {
  expect(snapThresholdFrames(1000, 240)).toBeCloseTo(3.6);
  expect(snapSegmentStart(start, 30, [0, 80, 100], snapThresholdFrames(1000, 240))).toBe(expected);
});

test('a damaged film loses only what cannot be read', () => {
  const whole = film(text('a', 0, 48));
  // Nearly every field is damaged in its own way, and the timeline and the global prompt stand
  // under older names. What is sound, such as the rate of 30 and the prompt "kept", has to survive
  // next to what is not.
  const stored = {
    frame_rate: 30,
    resize_method: 'twist',
    duration_seconds: 'five',
    status: 'broken',
    foo: 1,
    timeline_data: {
      ...whole,
      retakeStrength: 'strong',
      segments: [
        whole.segments[0],
        { ...text('a', 48, 10), prompt: 'kept', fileName: 3 },
        { length: 5 },
        text('far', -20, 1e300),
        null,
      ],
      audioSegments: 'none',
      ofAnother: true,
    },
    globalPrompt: 'rain',
  };
  const data = normalizeDirectorNodeData(stored);
  expect(ltxDirectorScalarsSchema.safeParse(data).success).toBe(true);
  expect(data).toMatchObject({ frame_rate: 30, duration_seconds: 5, status: 'idle', label: '导演台' });
  expect(data).not.toHaveProperty('foo');
  expect(ltxDirectorTimelineSchema.safeParse(data.timelineData).success).toBe(true);
  expect(data.timelineData).toMatchObject({ global_prompt: 'rain', retakeStrength: 1, ofAnother: true });
  // The second "a" is renamed, because ids must differ. The segment without an id is named after
  // its index and, having no start, follows its predecessor at 58. The length of 1e300 is given up
  // for 24 frames, and the null entry is dropped.
  expect(places(data.timelineData.segments)).toBe('a 0-48, a-2 48-58, seg_2 58-63, far 63-87');
  // A segment that needs no repair is passed on as the same object.
  expect(data.timelineData.segments[0]).toBe(whole.segments[0]);
  expect(data.timelineData.segments[1]).toMatchObject({ prompt: 'kept' });

  // Repairing twice changes nothing more, and the second pass even returns the same timeline
  // object.
  expect(normalizeDirectorNodeData(data)).toEqual(data);
  expect(normalizeDirectorNodeData(data).timelineData).toBe(data.timelineData);
  expect(normalizeDirectorNodeData(null).timelineData).toEqual(defaultDirectorTimeline());
});

// Retake mode is refused even with a prompt, and a sound alone does not make up for a blank one.
// The pipe is forbidden in the prompt of a segment, but allowed in the global one.
test.each([
  [{ retakeMode: true, global_prompt: 'rain' }, 'ltxDirector.retakeMode'],
  [{ global_prompt: ' ', audioSegments: [sound('s', 0, 5)] }, 'ltxDirector.needPromptOrSegment'],
  [
    { global_prompt: 'rain', segments: [{ ...text('a', 0, 5), prompt: 'a|b' }] },
    'ltxDirector.promptContainsPipe',
  ],
  [{ global_prompt: 'a|b' }, undefined],
])('%j is refused with %s', (changes, code) => {
  const validate = () => validateLtxDirectorRequest({ ...film(), ...changes });
  // The code is compared and not the message, so the wording may change.
  if (code) expect(validate).toThrow(expect.objectContaining({ code }));
  else expect(validate).not.toThrow();
});

test('a storyboard becomes a film of what its shots have made', () => {
  const shot = (id: string, shotNumber: number, duration: number) => ({ id, shotNumber, duration });
  // The shots are stored out of order, and shotNumber puts them right. The third has no duration
  // and nothing linked to it, and leaves no segment.
  const storyboard = {
    id: 'board',
    type: 'storyboard',
    data: { shots: [shot('two', 2, 3), shot('one', 1, 2.5), shot('three', 3, 0)] },
  };
  const nodes = [
    storyboard,
    { id: 'picture', type: 'aiImage', data: { resultImageUrl: 'asset://p/1.png', prompt: 'a boat' } },
    { id: 'night', type: 'aiImage', data: { resultImageUrl: 'asset://p/2.png' } },
    { id: 'film', type: 'aiVideo', data: { resultVideoUrl: 'asset://p/1.mp4', prompt: 'a ship | it sails' } },
    { id: 'planned', type: 'aiImage', data: { prompt: ' a harbour ' } },
    { id: 'voice', type: 'aiAudio', data: { resultAudioPath: 'asset://p/1.wav', resultDuration: 6 } },
  ];
  const link = (source: string, target: string, sourceHandle = 'source') => ({
    source,
    target,
    sourceHandle,
  });
  // The first shot reaches its video only through two pictures in a row, and the video is
  // preferred to both. The second has a picture without a result, so its trimmed prompt becomes a
  // text segment.
  const edges = [
    link('board', 'picture', 'shot-one'),
    // Its first frame was drawn again.
    link('picture', 'night'),
    link('night', 'film'),
    link('board', 'planned', 'shot-two'),
    link('board', 'voice', 'shot-two'),
  ];
  // 2.5 and 3 seconds become 60 and 72 frames. The pipe in the prompt of the video turns into a
  // line break, since a segment with a pipe would be refused.
  const built = buildTimelineFromShots(collectStoryboardShotInputs(storyboard, nodes, edges), 24);
  const data = applyBuiltTimeline(createDirectorNodeData({ label: '', aspectRatio: '16:9' }), built);
  expect(data.timelineData.segments).toEqual([
    {
      id: 'sb-main-one',
      type: 'video',
      start: 0,
      length: 60,
      prompt: 'a ship\nit sails',
      assetUrl: 'asset://p/1.mp4',
    },
    { id: 'sb-main-two', type: 'text', start: 60, length: 72, prompt: 'a harbour' },
  ]);
  // The sound starts with its shot at 60 and keeps its full 6 seconds, 144 frames. It ends at 204,
  // behind the last picture at 132, and so decides the length of the film.
  expect(places(data.timelineData.audioSegments)).toBe('sb-audio-two 60-204');
  expect(data).toMatchObject({ duration_frames: 204, duration_seconds: 8.5, use_custom_audio: true });
});
