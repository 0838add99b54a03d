import { isKeyPlaceholder, isKeyPreview } from '../../common/settings';
import { secretStore } from '../account';
import { GatewayError, gatewayRoot, isSameOrigin, NewApiService, request } from '../remote';
import { translateMain } from '../requests';
import { normalizeNewApiBaseUrl } from './baseUrl';
import { chooseGatewayKey, refuseOtherAddress } from './chooseGatewayKey';
import { NO_KEY, resolveNewApiCredentials } from './credentials';
import { getSettings } from './settingsFile';
import { DEFAULT_KEYCHAIN_ACCOUNT, WEB_SEARCH_KEYCHAIN_SERVICE } from './settingsKeys';

interface KeyToTest {
  apiKey?: string;
  baseUrl?: string;
}

/** Whether the gateway accepts a key. */
export async function validateGatewayKey(access: KeyToTest): Promise<boolean> {
  const gateway = await openGateway(access);
  return gateway.validateKey().catch((error) => {
    throw error instanceof GatewayError && error.status === 404
      ? new Error(translateMain('settings.noModelList'))
      : error;
  });
}

/** What the user's own gateway offers, by name; nothing while that of an account is in use, or where none is set up. */
export async function listGatewayModels(access: KeyToTest = {}): Promise<string[]> {
  const { source, apiKey } = await resolveNewApiCredentials();
  if (source !== 'local' || !(access.apiKey || apiKey)) return [];
  const models = await (await openGateway(access)).listModels();
  return [...new Set(models.map(({ id }) => id))];
}

/**
 * A typed key is for the address given with it; a placeholder stands for the key of the settings, an empty one or the
 * preview that a window holds for the key in use. Those two go only to their own address.
 */
async function openGateway({ apiKey, baseUrl }: KeyToTest): Promise<NewApiService> {
  const settings = await getSettings();
  const configured = settings.newApi.baseUrl?.trim() ?? '';
  let [key, address] = [typedKey(apiKey), baseUrl?.trim() || configured];
  if (isKeyPlaceholder(apiKey)) {
    key = await chooseGatewayKey({ ...settings, newApi: { apiKey, baseUrl: address } });
  } else if (!key) {
    const resolved = await resolveNewApiCredentials();
    if (!resolved.apiKey) throw new Error(NO_KEY);
    const own = resolved.baseUrl || configured;
    if (baseUrl?.trim() && ![own, configured].some((known) => gatewayRoot(known) === gatewayRoot(address))) {
      refuseOtherAddress();
    }
    [key, address] = [resolved.apiKey, own];
  }
  return new NewApiService(normalizeNewApiBaseUrl(address), key);
}

/** Whether a search server answers a search, with the key if it wants one. */
export async function validateSearchServer({ apiKey, baseUrl }: KeyToTest): Promise<boolean> {
  const { searxng } = await getSettings();
  const address = baseUrl?.trim() || searxng.baseUrl?.trim() || '';
  if (!URL.canParse(address)) throw new Error('Search server address is not configured');
  const { origin } = new URL(address);
  let key = typedKey(apiKey);
  if (!key && isKeyPlaceholder(apiKey)) {
    if (!isSameOrigin(searxng.baseUrl ?? '', address)) refuseOtherAddress();
    key = (await secretStore.getKey(WEB_SEARCH_KEYCHAIN_SERVICE, DEFAULT_KEYCHAIN_ACCOUNT)) ?? undefined;
  }
  const search = new URLSearchParams({ q: 'test', format: 'json', categories: 'general' });
  const response = await request(`${origin}/search?${search}`, {
    auth: key ? { value: `Bearer ${key}`, origin } : undefined,
    within: 5000,
  });
  const found = response.ok && (await response.json().catch(() => undefined));
  return Array.isArray(found?.results);
}

function typedKey(apiKey: string | undefined): string | undefined {
  const key = apiKey?.trim();
  return key && !isKeyPreview(key) && !isKeyPlaceholder(key) ? key : undefined;
}
