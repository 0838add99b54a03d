import { z } from 'zod';

// What a director node asks for: a film laid out on tracks. Positions and lengths are in frames; a segment covers
// `start` up to, but not with, `start + length`. Every record keeps keys that are not named here.

const file = {
  assetUrl: z.string().optional(),
  fileName: z.string().optional(),
  /** Bytes. */
  fileSize: z.number().optional(),
};
/** More than ten hours in the finest frames. What lies further out is a slip, and no view could show it. */
export const LAST_FRAME = 1e7;
const frames = z.number().min(0).max(LAST_FRAME);
const place = { id: z.string(), start: frames, length: frames.positive() };
/** The same places in seconds, from which a change of the frame rate works: rounded frames would drift. */
const seconds = {
  _sSecs: z.number().optional(),
  _lSecs: z.number().optional(),
  _tSecs: z.number().optional(),
  _dSecs: z.number().optional(),
};
const guide = { guideStrength: z.number().optional(), isEndFrame: z.boolean().optional() };

const textSegmentSchema = z.looseObject({
  type: z.literal('text'),
  ...place,
  ...seconds,
  prompt: z.string(),
});
const imageSegmentSchema = z.looseObject({
  type: z.literal('image'),
  ...place,
  ...seconds,
  prompt: z.string(),
  ...file,
  ...guide,
});
const videoSegmentSchema = z.looseObject({
  type: z.literal('video'),
  ...place,
  ...seconds,
  prompt: z.string(),
  ...file,
  ...guide,
  /** Frames left out at the head of the source. */
  trimStart: frames.optional(),
  /** Frames of the whole source. */
  videoDurationFrames: frames.optional(),
});
export const mainSegmentSchemas = {
  text: textSegmentSchema,
  image: imageSegmentSchema,
  video: videoSegmentSchema,
};

export const audioSegmentSchema = z.looseObject({
  type: z.literal('audio'),
  ...place,
  ...seconds,
  ...file,
  assetUrl: z.string(),
  trimStart: frames,
  audioDurationFrames: frames.optional(),
  waveformPeaks: z.array(z.number()).optional(),
});

/** A guiding video. Windows carry these along and change none. */
export const motionSegmentSchema = z.looseObject({
  type: z.literal('motion_video'),
  ...place,
  ...file,
  trimStart: frames,
  videoDurationFrames: frames.optional(),
  videoStrength: z.number().optional(),
  videoAttentionStrength: z.number().optional(),
  resampleMode: z.string().optional(),
  isStaticImage: z.boolean().optional(),
});

export const ltxDirectorTimelineSchema = z.looseObject({
  mainTrackEnabled: z.boolean(),
  audioTrackEnabled: z.boolean(),
  motionTrackEnabled: z.boolean(),
  propHeight: z.number(),
  globalPropHeight: z.number(),
  showFilenames: z.boolean(),
  overrideAudio: z.boolean(),
  inpaint_audio: z.boolean(),
  global_prompt: z.string(),
  retake_global_prompt: z.string(),
  retakeMode: z.boolean(),
  retakeStart: z.number(),
  retakeLength: z.number(),
  retakePrompt: z.string(),
  retakeStrength: z.number(),
  retakeVideo: z.looseObject({ ...file, videoDurationFrames: frames.optional() }).nullable(),
  normalStartFrame: z.number(),
  normalDurationFrames: z.number(),
  segments: z.array(
    z.discriminatedUnion('type', [textSegmentSchema, imageSegmentSchema, videoSegmentSchema]),
  ),
  motionSegments: z.array(motionSegmentSchema),
  audioSegments: z.array(audioSegmentSchema),
});

export type LtxDirectorTimeline = z.infer<typeof ltxDirectorTimelineSchema>;
export type DirectorMainSegment = LtxDirectorTimeline['segments'][number];
export type DirectorAudioSegment = LtxDirectorTimeline['audioSegments'][number];

export function defaultDirectorTimeline(): LtxDirectorTimeline {
  return {
    mainTrackEnabled: true,
    audioTrackEnabled: true,
    motionTrackEnabled: true,
    propHeight: 90,
    globalPropHeight: 60,
    showFilenames: true,
    overrideAudio: false,
    inpaint_audio: true,
    global_prompt: '',
    retake_global_prompt: '',
    retakeMode: false,
    retakeStart: 24,
    retakeLength: 48,
    retakePrompt: '',
    retakeStrength: 1,
    retakeVideo: null,
    normalStartFrame: 0,
    normalDurationFrames: 120,
    segments: [],
    motionSegments: [],
    audioSegments: [],
  };
}
