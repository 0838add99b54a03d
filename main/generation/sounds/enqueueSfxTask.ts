/*
 * Turns an order for a sound effect into a 'generate-sfx' task through the shared enqueueForNode.
 */
import type { NodeOrderRequests } from '../../../common/canvas/nodes/orderRequests';
import { type EnqueueAnswer, type EnqueueOptions, enqueueForNode } from '../../tasks';
import { placeArgs } from '../placeArgs';

/**
 * Only nodeId, label and skipCatalog become optional; the other fields stay as the request demands
 * them.
 */
type SfxOrder = Omit<NodeOrderRequests['sfx:generate'], 'nodeId' | 'label' | 'skipCatalog'> &
  Partial<NodeOrderRequests['sfx:generate']>;

/** Has a new sound effect made, whatever the library holds. */
export function enqueueSfxTask(ask: SfxOrder, options?: EnqueueOptions): Promise<EnqueueAnswer> {
  const makeArgs = () => ({
    prompt: ask.prompt,
    model: ask.model,
    duration: ask.duration,
    ...placeArgs('generate-sfx', ask),
  });
  return enqueueForNode('generate-sfx', ask, makeArgs, options);
}
