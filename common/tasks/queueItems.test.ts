/*
 * Turns made-up tasks into queue items and checks what a window would read from them: defaults for
 * bare arguments, director and studio data, the place in a batch, and voices, effects and audio.
 * Most checks use toMatchObject, which compares the listed fields and lets others pass, while the
 * batch test fixes the whole object with toEqual. The fixtures are shared between tests, so a test
 * spreads them into a copy instead of changing them.
 */
import { expect, test } from 'vitest';
import type { QuorvelStudioRequest } from '../generation/studio';
import {
  type BackgroundTask,
  toAudioQueueItem,
  toSfxQueueItem,
  toVideoQueueItem,
  toVoiceCloneQueueItem,
} from '.';

/**
 * Changes are spread last and so win over the defaults; a test names just the fields it cares
 * about.
 */
const task = (type: BackgroundTask['type'], changes: Partial<BackgroundTask> = {}): BackgroundTask => ({
  id: 't',
  type,
  status: 'running',
  args: {},
  createdAt: 1,
  updatedAt: 2,
  ...changes,
});
/**
 * A timeout that still names its outside job; the voice test expects canResumePoll to be true for
 * it.
 */
const timedOut = { status: 'failed', error: 'Task timed out', result: { externalTaskId: 'job' } } as const;

const studio: QuorvelStudioRequest = {
  mode: 'i2v',
  prompt: 'a boat',
  negativePrompt: '',
  useDefaultNeg: true,
  width: 1280,
  height: 720,
  length: 120,
  fps: 24,
  refMaxSize: 848,
  batchSize: 1,
  sourceAssetUrl: null,
  referenceVideoAssetUrl: null,
  imageAssetUrls: ['asset://p/a.png', ...Array(7).fill(null)],
};
const scalars = {
  ...{ start_second: 0, end_second: 5, duration_seconds: 5, start_frame: 0, end_frame: 120 },
  ...{ duration_frames: 120, frame_rate: 24, display_mode: 'seconds', epsilon: 0.001 },
  ...{ custom_width: 0, custom_height: 0, resize_method: 'pad', divisible_by: 32, img_compression: 18 },
  ...{ use_custom_audio: false, use_custom_motion: true, override_audio: false },
};
const timeline = {
  ...{ mainTrackEnabled: true, audioTrackEnabled: true, motionTrackEnabled: true, propHeight: 90 },
  ...{ globalPropHeight: 60, showFilenames: true, overrideAudio: false, inpaint_audio: true },
  ...{ global_prompt: '', retake_global_prompt: '', retakeMode: false, retakeStart: 24, retakeLength: 48 },
  ...{ retakePrompt: '', retakeStrength: 1, retakeVideo: null, normalStartFrame: 0 },
  normalDurationFrames: 120,
  segments: [{ id: 's', type: 'image', start: 0, length: 24, prompt: 'sea', _sSecs: 0 }],
  motionSegments: [],
  audioSegments: [],
};

test('a film can be asked for again from what its task says', () => {
  expect(toVideoQueueItem(task('generate-video'))).toMatchObject({
    nodeId: '',
    label: 'Video',
    status: 'generating',
    request: { prompt: '', model: '', duration: 5, width: 1920, height: 1080, projectId: '' },
    canResumePoll: false,
    segmentBatch: undefined,
  });
  // The extra label and status keys must not make the scalars or the studio request fail their
  // schemas.
  const args = {
    ltxDirectorTimeline: timeline,
    ltxDirectorScalars: { ...scalars, label: 'of the node' },
    quorvelStudio: { ...studio, status: 'idle' },
  };
  expect(toVideoQueueItem(task('generate-video', { args }))?.request).toMatchObject({
    ltxDirectorTimeline: timeline,
    ltxDirectorScalars: scalars,
    quorvelStudio: studio,
  });
});

// Each row breaks one rule of an otherwise valid request: 61 is over the limit of 60 frames a
// second, 29.97 is no integer, 0 frames is too short, batchSize must be 1, and there must be eight
// image slots.
test.each([{ fps: 61 }, { fps: 29.97 }, { length: 0 }, { batchSize: 2 }, { imageAssetUrls: [] }])(
  'a studio request with %j is none',
  (change) => {
    const args = { quorvelStudio: { ...studio, ...change } };
    expect(toVideoQueueItem(task('generate-video', { args }))?.request).toMatchObject({
      quorvelStudio: undefined,
    });
  },
);

test('the pieces of a long film know their place', () => {
  // The index comes as text and is read as the number 2; the absent total and end fall back to 1
  // and 0.
  const args = { batchId: 'b', toolKind: 'quorvel-studio', segmentIndex: '2', segmentStart: 20 };
  expect(toVideoQueueItem(task('generate-video', { args }))?.segmentBatch).toEqual({
    batchId: 'b',
    segmentIndex: 2,
    segmentTotal: 1,
    segmentStart: 20,
    segmentEnd: 0,
    autoMerge: false,
    segmentLabel: '',
    toolKind: 'quorvel-studio',
  });
  // A batch id is not enough: with an unlisted tool kind the task counts as standing alone.
  const other = { ...args, toolKind: 'other' };
  expect(toVideoQueueItem(task('generate-video', { args: other }))?.segmentBatch).toBeUndefined();
});

test('voices and sounds', () => {
  const voice = task('generate-voice-clone', {
    ...timedOut,
    args: { prompt: 7, audioPath: 'asset://p/a.wav' },
  });
  const request = {
    prompt: '7',
    audioPath: 'asset://p/a.wav',
    model: '',
    projectId: '',
    nodeId: '',
    label: '',
  };
  // The task has no label, so the item shows the name of its type while the request keeps an empty
  // one.
  const item = { label: '声音克隆', status: 'failed', canResumePoll: true, request };
  expect(toVoiceCloneQueueItem(voice)).toMatchObject(item);
  expect(toVideoQueueItem(voice)).toMatchObject({ ...item, queueType: 'generate-voice-clone' });

  // Neither a path nor a duration is in this result, so the address comes from audioUrl and the 3
  // seconds from the arguments.
  const result = { paths: [], audioUrl: 'asset://p/b.wav' };
  expect(
    toSfxQueueItem(task('generate-sfx', { status: 'cancelled', args: { duration: 3 }, result })),
  ).toMatchObject({
    label: 'Sound Effect',
    error: 'Cancelled',
    assetUrl: 'asset://p/b.wav',
    duration: 3,
    request: { duration: 3 },
  });
  expect(toAudioQueueItem(task('generate-audio', { result: { duration: 1.5 } }))).toMatchObject({
    duration: 1.5,
    request: { speed: 1, responseFormat: 'wav' },
  });
});
