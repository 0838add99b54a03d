import { z } from 'zod';
import type { QuorvelStudioNodeData } from '../../canvas/nodes/data';
import { QUORVEL_FPS_MAX, QUORVEL_FPS_MIN, QUORVEL_LENGTH_LIMITS } from './frames';
import { QUORVEL_IMAGE_SLOT_COUNT } from './imageSlots';
import { QUORVEL_STUDIO_MODES } from './modes';
import { withMediaOfMode } from './withMediaOfMode';

const { min, max } = QUORVEL_LENGTH_LIMITS;
const lengthRule = `length must be an integer in ${min}..${max}`;
const pixels = z.int().positive();
/** Seconds of the source video. */
const piece = z.object({ start: z.number().min(0), end: z.number().positive() });

/** What the order and the node have in common. */
export const studioSettings = {
  mode: z.enum(QUORVEL_STUDIO_MODES),
  prompt: z.string(),
  negativePrompt: z.string(),
  /** Takes the built-in negative prompt in place of the node's own. */
  useDefaultNeg: z.boolean(),
  width: pixels,
  height: pixels,
  /** Frames. */
  length: z.int(lengthRule).min(min, lengthRule).max(max, lengthRule),
  fps: z.int().min(QUORVEL_FPS_MIN).max(QUORVEL_FPS_MAX),
  refMaxSize: pixels,
  batchSize: z.literal(1),
};

/** What a studio node asks for. */
export const quorvelStudioRequestSchema = z.object({
  ...studioSettings,
  sourceAssetUrl: z.string().nullable(),
  referenceVideoAssetUrl: z.string().nullable(),
  /** The one piece to cut out and send. */
  sourceSegment: piece.optional(),
  /** The pieces laid out on the timeline. */
  sourceSegments: z.array(piece).optional(),
  /** One entry a slot, null for an empty one. */
  imageAssetUrls: z.array(z.string().nullable()).length(QUORVEL_IMAGE_SLOT_COUNT),
  segmentBatchId: z.string().optional(),
  segmentIndex: z.int().min(0).optional(),
  segmentTotal: z.int().positive().optional(),
});
export type QuorvelStudioRequest = z.infer<typeof quorvelStudioRequestSchema>;

/**
 * The order that a node sends. Raises the schema's error for a node outside the bounds. The node's pieces know which
 * of them are switched off: the caller names those that are on.
 */
export function buildQuorvelStudioRequest(
  data: QuorvelStudioNodeData,
  extra: Partial<QuorvelStudioRequest> = {},
): QuorvelStudioRequest {
  const { source, referenceVideo, images, sourceSegments: _, ...settings } = withMediaOfMode(data);
  return quorvelStudioRequestSchema.parse({
    ...settings,
    sourceAssetUrl: source?.assetUrl ?? null,
    referenceVideoAssetUrl: referenceVideo?.assetUrl ?? null,
    imageAssetUrls: images.map((slot) => slot?.assetUrl ?? null),
    ...extra,
  });
}
