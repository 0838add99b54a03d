import { messageOf } from '../../../common/errors';
import { isRefusedFor } from '../../remote';

/** What the answer to an order, and the result of its task, say of pictures that the gateway did not want. */
export interface OrderWithoutPictures {
  /** The reason: it was ordered without them. */
  refusedPictures?: string;
}

/** Whether the gateway has looked at an order and wants none like it: then nothing is paid. */
export function isContentRefused(error: unknown, otherRefusals: readonly number[] = []): boolean {
  return isRefusedFor(error, /^/, [400, 413, 415, 422, ...otherRefusals]);
}

/** Not every gateway has an address for pictures that are made from others. */
export const NOT_SERVED = [404, 405];

/**
 * Places an order with pictures, and once more without them where the gateway refuses it and there are words for it. Only
 * a refused order leads to another: nothing is paid then.
 */
export async function orderOnceMoreWithoutPictures<Answer extends object>(
  order: () => Promise<Answer>,
  orderWithout: (() => Promise<Answer>) | undefined,
  otherRefusals: readonly number[] = [],
): Promise<Answer & OrderWithoutPictures> {
  const isRefused = (error: unknown) => isContentRefused(error, otherRefusals);
  try {
    return await order();
  } catch (refusal) {
    if (!orderWithout || !isRefused(refusal)) throw refusal;
    const taken = await orderWithout().catch((error) => {
      // Then it was not for the pictures.
      throw isRefused(error) ? refusal : error;
    });
    return { ...taken, refusedPictures: messageOf(refusal) };
  }
}
