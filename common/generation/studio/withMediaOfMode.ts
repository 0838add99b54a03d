import type { QuorvelStudioNodeData } from '../../canvas/nodes/data';
import { compactImageSlots } from './imageSlots';
import { QUORVEL_MODES } from './modes';

/** The node with the media that its mode works with. Those of other modes wait in it unseen, and are no part of the film. */
export function withMediaOfMode(data: QuorvelStudioNodeData): QuorvelStudioNodeData {
  const { needs } = QUORVEL_MODES[data.mode];
  return {
    ...data,
    ...(!needs.source && { source: null, sourceSegments: null }),
    ...(!needs.images && { images: compactImageSlots([]) }),
    ...(!needs.referenceVideo && { referenceVideo: null }),
  };
}
