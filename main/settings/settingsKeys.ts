import { randomUUID } from 'node:crypto';
import { type AppSettings, isKeyPlaceholder, KEYCHAIN_PLACEHOLDER } from '../../common/settings';
import { secretStore } from '../account';

export const NEWAPI_KEYCHAIN_SERVICE = 'tessaloom-newapi';
export const DEFAULT_KEYCHAIN_ACCOUNT = 'default';
export const WEB_SEARCH_KEYCHAIN_SERVICE = 'tessaloom-searxng';
const ROUTES_KEYCHAIN_SERVICE = 'tessaloom-routes';

type OldSettings = AppSettings & { apiKey?: string };

/** A copy of the record in which `map` has replaced every key. */
function mapKeys(
  settings: AppSettings,
  map: (value: string, service: string, account: string) => string,
): AppSettings {
  const { apiKey: oldKey, ...mapped }: OldSettings = settings;
  // Settings of the first versions held the gateway key at the top. It is used as long as the new place is empty.
  const typed = settings.newApi.apiKey?.trim();
  const gatewayKey = typed && !isKeyPlaceholder(typed) ? typed : oldKey?.trim() || typed;
  if (gatewayKey) {
    const apiKey = map(gatewayKey, NEWAPI_KEYCHAIN_SERVICE, DEFAULT_KEYCHAIN_ACCOUNT);
    mapped.newApi = { ...settings.newApi, apiKey };
  }
  if (settings.searxng.key?.trim()) {
    const key = map(settings.searxng.key, WEB_SEARCH_KEYCHAIN_SERVICE, DEFAULT_KEYCHAIN_ACCOUNT);
    mapped.searxng = { ...settings.searxng, key };
  }
  mapped.proxyRoutes = settings.proxyRoutes.map((route) => {
    if (!route.apiKey?.trim()) return route;
    const account = isKeyPlaceholder(route.apiKey) ? route.apiKey.split(':')[1] : undefined;
    return { ...route, apiKey: map(route.apiKey, ROUTES_KEYCHAIN_SERVICE, account || randomUUID()) };
  });
  return mapped;
}

function placeholderOf(account: string): string {
  return account === DEFAULT_KEYCHAIN_ACCOUNT ? KEYCHAIN_PLACEHOLDER : `${KEYCHAIN_PLACEHOLDER}:${account}`;
}

export function holdsKeys(settings: AppSettings): boolean {
  let found = false;
  mapKeys(settings, (value) => {
    found ||= !isKeyPlaceholder(value);
    return value;
  });
  return found;
}

/**
 * What may be written to the settings file: typed keys go to the key store and leave a placeholder, and
 * keys whose placeholder `before` had and `next` has not are deleted there.
 */
export async function moveKeysToStore(next: AppSettings, before?: AppSettings): Promise<AppSettings> {
  const inUse = new Set<string>();
  const changes: (() => Promise<unknown>)[] = [];
  const moved = mapKeys(next, (value, service, account) => {
    inUse.add(`${service}/${account}`);
    if (!isKeyPlaceholder(value)) changes.push(() => secretStore.storeKey(service, account, value));
    return placeholderOf(account);
  });
  if (before) {
    mapKeys(before, (value, service, account) => {
      const isGone = isKeyPlaceholder(value) && !inUse.has(`${service}/${account}`);
      if (isGone) changes.push(() => secretStore.deleteKey(service, account));
      return value;
    });
  }
  for (const change of changes) await change();
  return moved;
}

/** What a window may see. */
export function withoutKeys(settings: AppSettings): AppSettings {
  return mapKeys(settings, (value, _, account) => (isKeyPlaceholder(value) ? value : placeholderOf(account)));
}
