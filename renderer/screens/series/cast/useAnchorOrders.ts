import { useState } from 'react';
import { explainRefusal } from '../../../stores';

type Order = { state: 'sending' } | { state: 'refused'; reason: string };

/** The pictures that a page has asked for: which order is on its way to the queue, and why another was refused. */
export function useAnchorOrders() {
  const [orders, setOrders] = useState<Readonly<Record<string, Order | undefined>>>({});
  const set = (key: string, order?: Order) => setOrders((all) => ({ ...all, [key]: order }));

  /** Answers whether the picture is being made now. */
  async function order(key: string, send: () => Promise<void>): Promise<boolean> {
    if (orders[key]?.state === 'sending') return false;
    set(key, { state: 'sending' });
    try {
      await send();
      set(key);
      return true;
    } catch (error) {
      set(key, {
        state: 'refused',
        reason: explainRefusal(error, 'shortDrama.characters.generateAnchorFailed'),
      });
      return false;
    }
  }

  return {
    order,
    isSending: (key: string) => orders[key]?.state === 'sending',
    refusalOf(key: string): string | undefined {
      const known = orders[key];
      return known?.state === 'refused' ? known.reason : undefined;
    },
  };
}
