import { z } from 'zod';

export const QUORVEL_STUDIO_MODES = ['t2v', 'v2v', 'mv2v', 'i2v', 'r2v', 'rv2v', 'ads2v'] as const;
export type QuorvelStudioMode = (typeof QUORVEL_STUDIO_MODES)[number];

const aboveZero = z.int().positive();
/** Seconds of the source video. */
const piece = z.object({ start: z.number().min(0), end: z.number().positive() });

/** What a studio node asks for. Lengths are in frames. */
export const quorvelStudioRequestSchema = z.object({
  mode: z.enum(QUORVEL_STUDIO_MODES),
  prompt: z.string(),
  negativePrompt: z.string(),
  useDefaultNeg: z.boolean(),
  width: aboveZero,
  height: aboveZero,
  length: z.int().min(1).max(8192, 'length must be an integer in 1..8192'),
  fps: z.int().min(1).max(60),
  refMaxSize: aboveZero,
  batchSize: z.literal(1),
  sourceAssetUrl: z.string().nullable(),
  referenceVideoAssetUrl: z.string().nullable(),
  /** The one piece to cut out and send. */
  sourceSegment: piece.optional(),
  /** The pieces laid out on the timeline. */
  sourceSegments: z.array(piece).optional(),
  /** One entry a slot, null for an empty one. */
  imageAssetUrls: z.array(z.string().nullable()).length(8),
  segmentBatchId: z.string().optional(),
  segmentIndex: z.int().min(0).optional(),
  segmentTotal: aboveZero.optional(),
});
export type QuorvelStudioRequest = z.infer<typeof quorvelStudioRequestSchema>;
