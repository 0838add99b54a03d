/*
 * Describes two separate inputs as zod schemas, the timeline with its three lists of segments and
 * the flat settings, and derives their TypeScript types from them, so that check and type cannot
 * drift apart. Groups of fields shared by the segments are plain objects spread into each schema.
 * Nothing is parsed here; that is left to whoever imports the schemas.
 */
import { z } from 'zod';

// What a director node asks for: a film laid out on tracks. Positions and lengths are in frames. Every record
// keeps keys that are not named here.

const file = {
  assetUrl: z.string().optional(),
  fileName: z.string().optional(),
  fileSize: z.number().optional(),
};
/**
 * Required of every segment. Only the type is checked: a `start` of -3 or a `length` of 2.5
 * passes, and a successful parse says nothing about order or overlap.
 */
const place = { id: z.string(), start: z.number(), length: z.number() };
const guide = { guideStrength: z.number().optional(), isEndFrame: z.boolean().optional() };

/**
 * `type` picks the one shape to check against, and a value other than these three fails the whole
 * timeline. An image or video may come without `assetUrl`, since all of `file` is optional.
 */
const mainSegmentSchema = z.discriminatedUnion('type', [
  z.looseObject({ type: z.literal('text'), ...place, prompt: z.string() }),
  z.looseObject({ type: z.literal('image'), ...place, prompt: z.string(), ...file, ...guide }),
  z.looseObject({
    type: z.literal('video'),
    ...place,
    prompt: z.string(),
    ...file,
    ...guide,
    trimStart: z.number().optional(),
    videoDurationFrames: z.number().optional(),
  }),
]);

/**
 * `assetUrl` has to stand behind `...file`: the later key wins and makes the address required. Put
 * before it, the spread would turn it optional again.
 */
const audioSegmentSchema = z.looseObject({
  type: z.literal('audio'),
  ...place,
  ...file,
  assetUrl: z.string(),
  trimStart: z.number(),
  audioDurationFrames: z.number().optional(),
  waveformPeaks: z.array(z.number()).optional(),
});

/**
 * Unlike a video of the main track, this one must have `trimStart`, while its address may be
 * absent.
 */
const motionSegmentSchema = z.looseObject({
  type: z.literal('motion_video'),
  ...place,
  ...file,
  trimStart: z.number(),
  videoDurationFrames: z.number().optional(),
  videoStrength: z.number().optional(),
  videoAttentionStrength: z.number().optional(),
  resampleMode: z.string().optional(),
  isStaticImage: z.boolean().optional(),
});

/**
 * Each key listed here must be present, even where its track is switched off; the lists may be
 * empty. `retakeVideo` may be null but not left out.
 */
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
  retakeVideo: z.looseObject({ ...file, videoDurationFrames: z.number().optional() }).nullable(),
  normalStartFrame: z.number(),
  normalDurationFrames: z.number(),
  segments: z.array(mainSegmentSchema),
  motionSegments: z.array(motionSegmentSchema),
  audioSegments: z.array(audioSegmentSchema),
});
export type LtxDirectorTimeline = z.infer<typeof ltxDirectorTimelineSchema>;

/**
 * `as const` keeps the literal words, from which `z.enum` below derives its union; without it the
 * type would widen to any string.
 */
export const DIRECTOR_DISPLAY_MODES = ['frames', 'seconds'] as const;
export const LTX_RESIZE_METHODS = [
  'maintain aspect ratio',
  'stretch to fit',
  'pad',
  'pad green',
  'crop',
] as const;

/** The settings of the whole film, as the remote workflow names them. Other keys are dropped. */
export const ltxDirectorScalarsSchema = z.object({
  start_second: z.number(),
  end_second: z.number(),
  duration_seconds: z.number(),
  start_frame: z.number(),
  end_frame: z.number(),
  duration_frames: z.number(),
  frame_rate: z.number(),
  display_mode: z.enum(DIRECTOR_DISPLAY_MODES),
  epsilon: z.number(),
  custom_width: z.number(),
  custom_height: z.number(),
  resize_method: z.enum(LTX_RESIZE_METHODS),
  divisible_by: z.number(),
  img_compression: z.number(),
  use_custom_audio: z.boolean(),
  use_custom_motion: z.boolean(),
  override_audio: z.boolean(),
});
export type LtxDirectorScalars = z.infer<typeof ltxDirectorScalarsSchema>;
