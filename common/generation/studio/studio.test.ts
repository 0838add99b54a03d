/*
 * Checks the studio rules through the module's index: frame counts, settings taken from a source,
 * the order that is sent, stored data, pieces of a source and prompt rewriting. The tests build on
 * a few shared fixtures, and a case spreads its changes over the base node instead of altering it.
 * Functions that depend on each other are run together: a plan of pieces goes on to the validator,
 * and normalized data is normalized again. Refusals are compared by error code, so the wording of
 * a message can change freely.
 */
import { expect, test } from 'vitest';
import type { QuorvelMediaSlot } from '../../canvas/nodes/data';
import {
  applyEnhancedPrompt,
  buildQuorvelStudioRequest,
  canEnhanceQuorvelPrompt,
  compactImageSlots,
  createQuorvelStudioData,
  moveSourceSegmentBoundary,
  normalizeQuorvelStudioData,
  planSceneSnappedSegments,
  quorvelEnhanceBaseline,
  quorvelFramesFromSeconds,
  quorvelSecondsFromFrames,
  quorvelSettingsFromSource,
  restorePromptBeforeEnhance,
  snapQuorvelFrameCount,
  splitSourceEvenly,
  splitSourceSegmentAt,
  validateQuorvelStudioNode,
  validateSourceSegments,
} from '.';

const image: QuorvelMediaSlot = { assetUrl: 'asset://p/a.png', kind: 'image' };
const film: QuorvelMediaSlot = { assetUrl: 'asset://p/v.mp4', kind: 'video' };
/**
 * Starts in mode v2v with no source, so a case that keeps this mode must add a film before it can
 * pass. The 16:9 shape gives the 1280 by 720 that the order test expects.
 */
const node = { ...createQuorvelStudioData({ label: 'n', aspectRatio: '16:9' }), prompt: 'rain' };
const images = compactImageSlots([image]);
const pieces = (...spans: [number, number][]) => spans.map(([start, end]) => ({ start, end, enabled: true }));
const spansOf = (segments: { start: number; end: number }[]) =>
  segments.map(({ start, end }) => [start, end]);

// One frame is added to the seconds times the rate: 5 * 24 + 1 = 121. Less than a second counts as
// one, so 0.4 gives 25. The cap falls on a whole second, 341 * 24 + 1 = 8185, and NaN gives the
// same 121 as five seconds.
test.each([
  [5, 24, 121],
  [0.4, 24, 25],
  [400, 24, 8185], // the longest film
  [Number.NaN, 24, 121],
])('%s seconds at %s frames a second are %s frames', (seconds, fps, frames) => {
  expect(quorvelFramesFromSeconds(seconds, fps)).toBe(frames);
});

test('frame counts have the form that the model needs', () => {
  // The form is 4n + 1. 3 lies halfway between 1 and 5 and goes up; 9000 falls to 8189 = 4 * 2047
  // + 1, the last such number within 8192; NaN gives the default 81.
  expect([3, 0, 9000, Number.NaN].map(snapQuorvelFrameCount)).toEqual([5, 1, 8189, 81]);
  expect(quorvelSecondsFromFrames(121, 24)).toBe(5);
});

// The rate is made whole before the frames are counted: 59.94 becomes 60, and 12.5 * 60 = 750.
// That is not 4n + 1, so a source's length is not snapped. 300 seconds would be 18000 frames and
// stop at 8192; without video info the rate is 24.
test.each([
  [
    'v2v',
    { durationSec: 12.5, videoInfo: { fps: 59.94, width: 1920, height: 1080 } },
    { fps: 60, length: 750, width: 1920, height: 1080 },
  ],
  ['v2v', { durationSec: 300, videoInfo: { fps: 60 } }, { fps: 60, length: 8192 }],
  ['v2v', { durationSec: 2 }, { fps: 24, length: 48 }],
  ['i2v', { durationSec: 2 }, {}],
] as const)('a source under %s gives the film its settings', (mode, probe, expected) => {
  expect(quorvelSettingsFromSource(mode, probe)).toEqual(expected);
});

// The first case has both a gap and an empty prompt, and pins that the gap is reported first. In
// the t2v case that passes, the overlong piece and the gap do no harm, because the mode drops
// source and images before the checks.
test.each([
  [{ mode: 'i2v', prompt: '', images: [null, ...images.slice(0, 7)] }, 'SPARSE_IMAGE_SLOTS'],
  [{ mode: 't2v', prompt: ' ' }, 'EMPTY_PROMPT'],
  [{ mode: 'v2v' }, 'MISSING_SOURCE'],
  [{ mode: 'v2v', source: image }, 'WRONG_SOURCE_KIND'],
  [{ mode: 'rv2v', source: film }, 'MISSING_IMAGES'],
  [{ mode: 'r2v', images: compactImageSlots(Array(6).fill(image)) }, 'TOO_MANY_REFERENCE_IMAGES'],
  [{ mode: 'ads2v', source: film }, 'MISSING_REFERENCE_VIDEO'],
  [{ mode: 'ads2v', source: film, referenceVideo: image }, 'WRONG_SOURCE_KIND'],
  [{ mode: 'v2v', source: film, sourceSegments: pieces([0, 12]) }, 'SOURCE_SEGMENT_TOO_LONG'],
  [{ mode: 't2v', source: film, sourceSegments: pieces([0, 12]), images: [null, ...images] }, undefined],
  [{ mode: 'r2v', images }, undefined],
] as const)('a node with %j is refused with %s', (changes, code) => {
  const validate = () => validateQuorvelStudioNode({ ...node, ...changes } as typeof node);
  if (code) expect(validate).toThrow(expect.objectContaining({ code }));
  else expect(validate).not.toThrow();
});

test('the order holds what the mode works with, and only the pieces that are named', () => {
  const data = {
    ...node,
    source: film,
    images,
    sourceSegments: pieces([0, 5], [5, 9]),
    promptBeforeEnhance: 'x',
  };
  // The node's images become eight nulls because v2v does not use them, and label, status and
  // promptBeforeEnhance are stripped by the schema.
  expect(buildQuorvelStudioRequest(data, { sourceSegments: [{ start: 5, end: 9 }] })).toEqual({
    mode: 'v2v',
    prompt: 'rain',
    negativePrompt: '',
    useDefaultNeg: true,
    width: 1280,
    height: 720,
    length: 81,
    fps: 24,
    refMaxSize: 848,
    batchSize: 1,
    sourceAssetUrl: film.assetUrl,
    referenceVideoAssetUrl: null,
    sourceSegments: [{ start: 5, end: 9 }],
    imageAssetUrls: Array(8).fill(null),
  });
  // The same data under i2v turns this round: the film is dropped and the picture is sent in its
  // slot.
  const { sourceAssetUrl, imageAssetUrls } = buildQuorvelStudioRequest({ ...data, mode: 'i2v' });
  expect([sourceAssetUrl, ...imageAssetUrls]).toEqual([null, image.assetUrl, ...Array(7).fill(null)]);
  // The node holds two pieces, but the builder leaves them out unless the caller names some, since
  // only the caller picks those that are on.
  expect(buildQuorvelStudioRequest(data)).not.toHaveProperty('sourceSegments');
});

test('a damaged node loses only what cannot be read', () => {
  // The rate, length, status and source are unusable here and fall back to their defaults, while
  // the width of 640 stays. The unreadable image becomes null in its own place, so the film behind
  // it keeps its slot, and the piece without a switch counts as enabled.
  const stored = {
    ...node,
    fps: 90,
    length: 0,
    width: 640,
    status: 'cancelled',
    errorMessage: null,
    images: [image, { assetUrl: 3 }, film],
    source: 'film',
    sourceSegments: [{ start: 0, end: 5 }],
    sourceKindHint: 'video',
  };
  const data = normalizeQuorvelStudioData(stored);
  expect(data).toEqual({
    ...node,
    width: 640,
    images: [image, null, film, null, null, null, null, null],
    sourceSegments: pieces([0, 5]),
  });
  expect(normalizeQuorvelStudioData(data)).toEqual(data);
});

// With at most 10 seconds a piece, 21 seconds need three, evenly cut at 7 and 14. Cuts at 4 and 17
// would leave 13 seconds between them, and 9.7 and 10.6 only 0.9, so both plans stay even. Cuts at
// 9.8 and 11 leave 1.2 and are taken.
test.each([
  [
    'cuts nearby',
    25,
    [7.9, 17.5],
    [
      [0, 7.9],
      [7.9, 17.5],
      [17.5, 25],
    ],
  ],
  [
    'no cut nearby',
    20,
    [2],
    [
      [0, 10],
      [10, 20],
    ],
  ],
  [
    'a cut that leaves a piece too long',
    21,
    [4, 17],
    [
      [0, 7],
      [7, 14],
      [14, 21],
    ],
  ],
  [
    'cuts close to each other',
    21,
    [9.8, 11],
    [
      [0, 9.8],
      [9.8, 11],
      [11, 21],
    ],
  ],
  [
    'cuts that leave next to nothing between them',
    20.25,
    [9.7, 10.6],
    [
      [0, 6.75],
      [6.75, 13.5],
      [13.5, 20.25],
    ],
  ],
  ['a short film', 10, [5], [[0, 10]]],
  ['no length', Number.NaN, [], []],
])('a film with %s is cut', (_, totalDuration, sceneBoundaries, expected) => {
  const plan = planSceneSnappedSegments({ totalDuration, maxSegmentSec: 10, sceneBoundaries });
  expect(spansOf(plan)).toEqual(expected);
  // Ties the planner to the validator: a plan that the validator refuses would block the node it
  // was made for.
  expect(() => validateSourceSegments(plan, totalDuration)).not.toThrow();
});

// An excess or overlap of 0.05 second passes, one of 0.1 does not. With a known duration, pieces
// that stop at 5 of 10 seconds are refused, though a gap between two pieces is accepted. An empty
// list passes, unlike a list with everything switched off.
test.each([
  [pieces([0, 10.05]), undefined, undefined],
  [pieces([0, 10.1]), undefined, 'SOURCE_SEGMENT_TOO_LONG'],
  [pieces([4.95, 10], [0, 5]), 10, undefined], // an overlap within the tolerance, in any order
  [pieces([0, 5], [4.9, 10]), 10, 'INVALID_SOURCE_SEGMENTS'],
  [pieces([0, 5], [6, 10]), 10, undefined], // a gap
  [pieces([0, 5]), 10, 'INVALID_SOURCE_SEGMENTS'],
  [pieces([5, 5]), undefined, 'INVALID_SOURCE_SEGMENTS'],
  [[{ start: 0, end: 5, enabled: false }], 5, 'NO_ENABLED_SOURCE_SEGMENTS'],
  [[], 5, undefined],
])('the pieces %j of %s seconds are refused with %s', (segments, duration, code) => {
  const validate = () => validateSourceSegments(segments, duration);
  if (code) expect(validate).toThrow(expect.objectContaining({ code }));
  else expect(validate).not.toThrow();
});

test('pieces are split and joined no shorter than a second', () => {
  const whole = pieces([0, 10]);
  // A cut here would leave half a second, so the very same array comes back; toBe checks the
  // identity, not just equal contents.
  expect(splitSourceSegmentAt(whole, 0.5)).toBe(whole);
  expect(splitSourceSegmentAt(whole, 9.5)).toBe(whole);
  const halves = splitSourceSegmentAt(whole, 5);
  expect(spansOf(halves)).toEqual([
    [0, 5],
    [5, 10],
  ]);
  // The index names the piece whose start moves. A border dragged too far stops one second from
  // the neighbour's edge, at 1 or 9; index 0 has no piece before it, so nothing changes.
  expect(moveSourceSegmentBoundary(halves, 1, 0.5)).toEqual(pieces([0, 1], [1, 10]));
  expect(moveSourceSegmentBoundary(halves, 1, 9.7)).toEqual(pieces([0, 9], [9, 10]));
  expect(moveSourceSegmentBoundary(halves, 0, 3)).toBe(halves);
  // A broken count is cut down, 2.9 to 2. The count is also held to what leaves a second for each
  // piece: 3.5 seconds give three, even when 1e12 are asked for.
  expect(spansOf(splitSourceEvenly(9, 2.9))).toEqual([
    [0, 4.5],
    [4.5, 9],
  ]);
  expect(splitSourceEvenly(3.5, 1e12)).toHaveLength(3);
});

test('the own prompt outlives any number of rewrites', () => {
  const own = { prompt: ' rain ' };
  const once = applyEnhancedPrompt({ previous: own, baseline: quorvelEnhanceBaseline(own), enhanced: 'one' });
  const twice = applyEnhancedPrompt({
    previous: once,
    baseline: quorvelEnhanceBaseline(once),
    enhanced: 'two',
  });
  // The second rewrite must keep 'rain', not 'one', or restoring would bring back a machine's
  // text.
  expect(twice).toEqual({ prompt: 'two', promptBeforeEnhance: 'rain' });
  expect(restorePromptBeforeEnhance(twice)).toEqual({ prompt: 'rain', promptBeforeEnhance: undefined });
  // With no rewrite to undo, the patch is empty and leaves the prompt alone.
  expect(restorePromptBeforeEnhance(own)).toEqual({});
});

test.each([
  [{ images }, false], // a picture needs a model that sees
  [{ images, enhanceModel: 'any' }, true],
  [{}, true],
])('with a chat model alone, a prompt with %j can be rewritten: %s', (changes, expected) => {
  // The mode is given apart from the data, whose own mode is still v2v.
  const options = { prompt: 'rain', mode: 'i2v', data: { ...node, ...changes }, chatModel: 'chat' } as const;
  expect(canEnhanceQuorvelPrompt(options)).toBe(expected);
});
