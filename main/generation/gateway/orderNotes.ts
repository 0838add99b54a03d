import type { OrderFromOtherModel } from './orderFromKnownModel';
import type { OrderWithoutPictures } from './withoutPictures';

/** How an order was taken, where that is not as it was placed: the task keeps it with the order's answer, then with its result. */
export interface OrderNotes extends OrderWithoutPictures, OrderFromOtherModel {
  /** The user's own gateway has paid in place of a silent account. */
  ownGatewayPaid?: true;
}

export function notesOf({ refusedPictures, otherModel, ownGatewayPaid }: OrderNotes = {}): OrderNotes {
  return {
    ...(refusedPictures && { refusedPictures }),
    ...(otherModel && { otherModel }),
    ...(ownGatewayPaid && { ownGatewayPaid }),
  };
}
