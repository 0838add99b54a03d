/*
 * Checks the timeline's arithmetic without rendering anything: where a dragged segment ends up,
 * how ruler and zoom are scaled, and which peaks of a wave are shown. The drag cases share one
 * timeline and one set of surroundings, and each names the segment to look at afterwards.
 */
import { expect, test } from 'vitest';
import { defaultDirectorTimeline, type LtxDirectorTimeline } from '../../../common/generation';
import { dragSegment, type SegmentDrag } from './dragSegment';
import { clampDirectorZoom, maxDirectorZoom, rulerTicks, scrollLeftForZoom } from './timelineScale';
import { visiblePeaks } from './visiblePeaks';

const film = (id: string, start: number, length: number, more = {}) =>
  ({
    type: 'video',
    id,
    start,
    length,
    prompt: '',
    trimStart: 10,
    videoDurationFrames: 200,
    ...more,
  }) as const;
const TIMELINE: LtxDirectorTimeline = {
  ...defaultDirectorTimeline(),
  segments: [
    film('a', 0, 48),
    film('b', 48, 48),
    { type: 'text', id: 'c', start: 200, length: 24, prompt: '' },
  ],
  audioSegments: [
    { type: 'audio', id: 's', start: 30, length: 60, trimStart: 0, assetUrl: 'x', audioDurationFrames: 70 },
  ],
};
/**
 * The playhead is rounded to 150 before it serves as a snap point.
 */
const AROUND = { frameRate: 24, visibleFrames: 400, outputFrames: 300, playhead: 150.4, snapFrames: 8 };

// The second case wants 200 - 45 = 155, which is 5 from the playhead and jumps to 150. The third
// wants 271, so its end at 295 jumps to 300 and the start becomes 276. Far to the right, 400
// visible frames less a length of 24 leave 376. The sound's right edge would make it 90 long, but
// its source has 70.
test.each<[what: string, drag: SegmentDrag, id: string, start: number, length: number]>([
  ['moves freely', { part: 'move', segmentId: 'c', from: 210, to: 240 }, 'c', 230, 24],
  ['meets the playhead with its start', { part: 'move', segmentId: 'c', from: 210, to: 165 }, 'c', 150, 24],
  [
    'meets the end of the film with its end',
    { part: 'move', segmentId: 'c', from: 210, to: 281 },
    'c',
    276,
    24,
  ],
  ['stays in sight', { part: 'move', segmentId: 'c', from: 210, to: 900 }, 'c', 376, 24],
  ['ends where a sound does', { part: 'right', segmentId: 'b', from: 96, to: 92 }, 'b', 48, 42],
  ['has no more than its source', { part: 'right', segmentId: 's', from: 90, to: 120 }, 's', 30, 70],
  ['begins in its source at the earliest', { part: 'left', segmentId: 's', from: 30, to: 10 }, 's', 30, 60],
  // Were the joint's own place a point to jump to, it could not be moved by a little.
  ['yields at a joint', { part: 'joint', segmentId: 'a', rightId: 'b', from: 48, to: 51 }, 'b', 51, 45],
  ['is gone', { part: 'move', segmentId: 'x', from: 0, to: 50 }, 'a', 0, 48],
])('a dragged segment %s', (_what, drag, id, start, length) => {
  const { segments, audioSegments } = dragSegment(TIMELINE, drag, AROUND);
  const segment = [...segments, ...audioSegments].find((candidate) => candidate.id === id);
  expect(segment).toMatchObject({ start, length });
});

test('the ruler has as many marks as there is room for', () => {
  expect(rulerTicks(10, 1000)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10]);
  // Labels need 56 * 3600 / 1000 = 201.6 seconds between them, so the step is 300: twelve steps
  // and the mark at 0.
  expect(rulerTicks(3600, 1000)).toHaveLength(13);
  expect(rulerTicks(0, 1000)).toEqual([0]);
  // Past the listed steps, multiples of 600 are used: here 560400 seconds, which gives 18 marks.
  expect(rulerTicks(1e7, 1000).length).toBeLessThan(20);
  expect(rulerTicks(1e7, 0)).toEqual([0]);
});

test('a zoom goes in quarters, as far as a second becomes wide enough', () => {
  expect([Number.NaN, 0.38, 0.1, 99].map((zoom) => clampDirectorZoom(zoom))).toEqual([1, 0.5, 0.25, 8]);
  // 40 pixels a second ask for zooms of 2.4, 24 and 160; the first is raised to 8, the last cut to
  // 128.
  expect([60, 600, 4000].map((seconds) => maxDirectorZoom(seconds, 1000))).toEqual([8, 24, 128]);
  // (500 + 250) / 2 * 4 - 250 = 1250.
  expect(scrollLeftForZoom({ scrollLeft: 500, width: 1000, x: 250, from: 2, to: 4 })).toBe(1250);
});

test('a wave shows the part of the sound that plays', () => {
  const waveformPeaks = [1, 2, 3, 4, 5, 6, 7, 8];
  // Eight peaks over 80 frames are 10 frames each, so frames 20 to 50 cover the third to the
  // fifth.
  expect(visiblePeaks({ waveformPeaks, trimStart: 20, length: 30, audioDurationFrames: 80 })).toEqual([
    3, 4, 5,
  ]);
});
