import { randomUUID } from 'node:crypto';
import { isPlainObject, tryParseJson } from '../../common/json';
import { withKeyedLock } from '../../platform/files';
import { secretStore } from '../account';
import { NEWAPI_KEYCHAIN_SERVICE } from './settingsKeys';

/** One entry for all of them, since a key store does not tell what it holds. */
const ORDERS_ACCOUNT = 'orders';

type OrderKeys = Record<string, { address: string; key: string }>;

/**
 * Keeps the key with which something is ordered at the user's own gateway, whatever the settings name later. Answers
 * its id, which an order may bear where the key itself must not stand.
 */
export function keepOrderKey(address: string, key: string): Promise<string> {
  return changeKeys((keys) => {
    const known = Object.entries(keys).find(([, kept]) => kept.address === address && kept.key === key);
    if (known) return known[0];
    const id = randomUUID().slice(0, 8);
    keys[id] = { address, key };
    return id;
  });
}

/** Nothing for a key that belongs to another address. */
export async function readOrderKey(id: string, address: string): Promise<string | undefined> {
  const kept = (await readKeys())[id];
  return kept?.address === address ? kept.key : undefined;
}

/** Forgets the keys with which nothing is on order any more. */
export async function forgetOrderKeys(isInUse: (id: string) => boolean): Promise<void> {
  await changeKeys((keys) => {
    for (const id of Object.keys(keys)) if (!isInUse(id)) delete keys[id];
  });
}

function changeKeys<Answer>(change: (keys: OrderKeys) => Answer): Promise<Answer> {
  return withKeyedLock('keys of orders', async () => {
    const keys = await readKeys();
    const before = JSON.stringify(keys);
    const answer = change(keys);
    const after = JSON.stringify(keys);
    // A blank value deletes the entry.
    if (after !== before)
      await secretStore.storeKey(NEWAPI_KEYCHAIN_SERVICE, ORDERS_ACCOUNT, after === '{}' ? '' : after);
    return answer;
  });
}

async function readKeys(): Promise<OrderKeys> {
  const keys = tryParseJson((await secretStore.getKey(NEWAPI_KEYCHAIN_SERVICE, ORDERS_ACCOUNT)) ?? '');
  return isPlainObject(keys) ? (keys as OrderKeys) : {};
}
