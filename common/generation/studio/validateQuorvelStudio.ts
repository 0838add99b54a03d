/*
 * Decides whether an order or a node has what its mode needs, and throws an error with a code for
 * the first thing that is wrong. A node is reduced to the media of its mode, checked for image
 * gaps and count, passed on as a plain order, and last has its pieces checked. When several things
 * are wrong, this sequence decides which code is raised.
 */
import type { QuorvelMediaSlot, QuorvelStudioNodeData } from '../../canvas/nodes/data';
import { hasNoImageSlotGaps, QUORVEL_MAX_REFERENCE_IMAGES } from './imageSlots';
import { QUORVEL_MODES, type QuorvelStudioMode } from './modes';
import { QuorvelStudioValidationError } from './QuorvelStudioValidationError';
import { validateSourceSegments } from './sourceSegments';
import { withMediaOfMode } from './withMediaOfMode';

export interface QuorvelStudioMedia {
  mode: QuorvelStudioMode;
  prompt: string;
  sourceAssetUrl?: string | null;
  sourceKind?: QuorvelMediaSlot['kind'] | null;
  referenceVideoAssetUrl?: string | null;
  referenceVideoKind?: QuorvelMediaSlot['kind'] | null;
  /** One entry a slot. */
  imageAssetUrls: readonly (string | null)[];
}

/** Raises the first thing that the mode needs and does not have. Media it has no use for may be anything. */
export function validateQuorvelStudioRequest(order: QuorvelStudioMedia): void {
  const { needs } = QUORVEL_MODES[order.mode];
  if (!order.prompt.trim()) fail('EMPTY_PROMPT');
  if (!hasNoImageSlotGaps(order.imageAssetUrls)) fail('SPARSE_IMAGE_SLOTS');
  if (needs.source) {
    if (!order.sourceAssetUrl) fail('MISSING_SOURCE');
    // A kind that was left out is refused too, so a caller that gives a URL must also give its
    // kind.
    if (order.sourceKind !== 'video') fail('WRONG_SOURCE_KIND');
  }
  if (needs.images && !order.imageAssetUrls.some(Boolean)) fail('MISSING_IMAGES');
  if (needs.referenceVideo) {
    if (!order.referenceVideoAssetUrl) fail('MISSING_REFERENCE_VIDEO');
    if (order.referenceVideoKind !== 'video') fail('WRONG_SOURCE_KIND');
  }
}

/** The same for a node, before its source has been measured. */
export function validateQuorvelStudioNode(data: QuorvelStudioNodeData): void {
  const { mode, prompt, source, referenceVideo, images, sourceSegments } = withMediaOfMode(data);
  // Comes ahead of the prompt check, so a node with a gap and no prompt raises SPARSE_IMAGE_SLOTS;
  // for a plain order it is EMPTY_PROMPT.
  if (!hasNoImageSlotGaps(images)) fail('SPARSE_IMAGE_SLOTS');
  if (images.filter(Boolean).length > QUORVEL_MAX_REFERENCE_IMAGES) fail('TOO_MANY_REFERENCE_IMAGES');
  validateQuorvelStudioRequest({
    mode,
    prompt,
    sourceAssetUrl: source?.assetUrl,
    sourceKind: source?.kind,
    referenceVideoAssetUrl: referenceVideo?.assetUrl,
    referenceVideoKind: referenceVideo?.kind,
    imageAssetUrls: images.map((slot) => slot?.assetUrl ?? null),
  });
  // No duration is passed, so pieces are not compared with the film's length here.
  if (source?.kind === 'video') validateSourceSegments(sourceSegments);
}

export function canGenerateQuorvelStudio(data: QuorvelStudioNodeData, isModelAvailable: boolean): boolean {
  if (!isModelAvailable || data.status === 'generating') return false;
  try {
    validateQuorvelStudioNode(data);
    return true;
  } catch {
    // The code is dropped; a caller that needs the reason must call the validator itself.
    return false;
  }
}

function fail(code: QuorvelStudioValidationError['code']): never {
  throw new QuorvelStudioValidationError(code);
}
