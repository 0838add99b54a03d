import { type AppSettings, isKeyPlaceholder } from '../../common/settings';
import { withKeyedLock } from '../../platform/files';
import { secretStore, supabaseAuthService } from '../account';
import { formatEdgeFunctionError } from '../remote';
import { builtInGatewayUrl, normalizeNewApiBaseUrl } from './baseUrl';
import { getSettings } from './settingsFile';
import { DEFAULT_KEYCHAIN_ACCOUNT, NEWAPI_KEYCHAIN_SERVICE } from './settingsKeys';

export interface GatewayCredentials {
  /** "supabase": from the hosted account. */
  source: 'supabase' | 'local';
  baseUrl: string;
  apiKey: string;
  /** The account that gave them. */
  accountId?: string;
}

const CREDENTIAL_CACHE_TTL_MS = 300_000;
const CREDENTIAL_RETRY_BACKOFF_MS = 30_000;
export const NO_KEY = 'No New API key configured. Add one in Settings.';

let cached: { credentials: GatewayCredentials; time: number } | undefined;
let lastFailure = 0;
let known: { source: GatewayCredentials['source']; isAccountSilent: boolean; hasKey: boolean } = nobodys();
/** The account that was asked for a key last. */
let askedAccountId: string | undefined;
let resolving: Promise<GatewayCredentials> | undefined;
/** Another account must not get what was asked for in the name of the one before. */
let era = 0;

function nobodys(): typeof known {
  return { source: 'local', isAccountSilent: false, hasKey: false };
}

function clearCredentialCache(): void {
  era++;
  cached = undefined;
  known = nobodys();
  askedAccountId = undefined;
  lastFailure = 0;
  resolving = undefined;
}

/**
 * The gateway's address and key: those of the signed-in account, else those of the settings. Never fails;
 * without a key anywhere both are empty.
 */
export function resolveNewApiCredentials(): Promise<GatewayCredentials> {
  if (resolving) return resolving;
  supabaseAuthService.onAccountChange(clearCredentialCache);
  const resolution = resolve().finally(() => {
    if (resolving === resolution) resolving = undefined;
  });
  resolving = resolution;
  return resolution;
}

/** Whose gateway is in use, as far as that is known without asking. */
export function knownGatewaySource(): GatewayCredentials['source'] {
  return known.source;
}

/** Whether somebody is signed in, and the account's service gave no key when it was asked last. */
export function isAccountSilent(): boolean {
  return known.isAccountSilent;
}

/** Whether the user's own gateway pays only because of that. */
export function ownGatewayStandsIn(): boolean {
  return known.isAccountSilent && known.source === 'local' && known.hasKey;
}

/** Whose orders a gateway takes: those of its account, or of the one that it stands in for; "" for the user's own. */
export function payerAt({ accountId }: Pick<GatewayCredentials, 'accountId'>): string {
  return accountId ?? ((ownGatewayStandsIn() && askedAccountId) || '');
}

/** For a key that the gateway refuses: asks the account for its present one, unless that was done meanwhile. */
export function renewNewApiCredentials(refusedKey: string): Promise<GatewayCredentials> {
  if (cached?.credentials.apiKey === refusedKey) clearCredentialCache();
  return resolveNewApiCredentials();
}

async function resolve(): Promise<GatewayCredentials> {
  if (cached && Date.now() - cached.time < CREDENTIAL_CACHE_TTL_MS) return cached.credentials;
  const before = era;
  const credentials = await askAccount();
  if (before !== era) return resolve();
  if (credentials) cached = { credentials, time: Date.now() };
  const isAccountSilent = !credentials && (lastFailure > 0 || supabaseAuthService.isOutOfReach);
  const own = credentials ?? (await readOwnCredentials());
  // The last key of the account may do, however old: whoever signs in or out ends it, and so does its refusal.
  const used = own.apiKey ? own : (cached?.credentials ?? own);
  if (before !== era) return resolve();
  known = { source: used.source, isAccountSilent, hasKey: used.apiKey !== '' };
  return used;
}

async function askAccount(): Promise<GatewayCredentials | undefined> {
  if (Date.now() - lastFailure < CREDENTIAL_RETRY_BACKOFF_MS) return undefined;
  const before = era;
  try {
    const { loggedIn, accessToken, user } = await supabaseAuthService.getCurrentSession();
    if (!loggedIn || !accessToken) return undefined;
    if (before === era) askedAccountId = user?.id;
    const credentials = await invoke(user?.id);
    if (credentials) {
      lastFailure = 0;
      return credentials;
    }
    console.warn('[credentials] The account has no gateway key');
  } catch (error) {
    console.warn('[credentials] The account gives no gateway key:', formatEdgeFunctionError(error));
  }
  if (before === era) lastFailure = Date.now();
  return undefined;
}

async function invoke(accountId?: string, body?: object): Promise<GatewayCredentials | undefined> {
  const client = supabaseAuthService.getClient();
  const answer = await client.invoke<{ apiKey?: string; baseUrl?: string } | null>(
    'newapi-credentials',
    body,
  );
  // Without an address the key belongs to the gateway of this program, never to that of the settings.
  const baseUrl = answer?.baseUrl?.trim() || builtInGatewayUrl();
  return answer?.apiKey && baseUrl
    ? { source: 'supabase', baseUrl, apiKey: answer.apiKey, accountId }
    : undefined;
}

/** The user's own gateway, whether or not an account is signed in. Never fails; without a key both are empty. */
export async function readOwnCredentials(): Promise<GatewayCredentials> {
  try {
    const settings = await getSettings();
    const apiKey = await resolveLocalNewApiKey(settings);
    const baseUrl = settings.newApi.baseUrl?.trim() ?? '';
    return { source: 'local', baseUrl: baseUrl && normalizeNewApiBaseUrl(baseUrl), apiKey };
  } catch {
    return { source: 'local', baseUrl: '', apiKey: '' };
  }
}

/** The key of the settings, else of the key store, else of `NEW_API_KEY`. Fails when there is none. */
export async function resolveLocalNewApiKey(settings: AppSettings & { apiKey?: string }): Promise<string> {
  const typed = settings.newApi?.apiKey?.trim();
  if (typed && !isKeyPlaceholder(typed)) return typed;
  const key =
    settings.apiKey?.trim() ||
    (await secretStore.getKey(NEWAPI_KEYCHAIN_SERVICE, DEFAULT_KEYCHAIN_ACCOUNT))?.trim() ||
    process.env.NEW_API_KEY?.trim();
  if (!key) throw new Error(NO_KEY);
  return key;
}

/**
 * Has the account issue a new key in place of its present one. One reset after the other: the key that the first
 * one brings is worthless once the second is through.
 */
export function resetNewApiCredentials(): Promise<GatewayCredentials> {
  supabaseAuthService.onAccountChange(clearCredentialCache);
  return withKeyedLock('gateway key reset', async () => {
    const { loggedIn, user } = await supabaseAuthService.getCurrentSession();
    if (!loggedIn) throw new Error('Must be logged into Supabase to reset new-API credentials');
    const before = era;
    const credentials = await invoke(user?.id, { action: 'reset' }).catch((error) => {
      throw new Error(formatEdgeFunctionError(error));
    });
    if (!credentials || before !== era) throw new Error('Failed to reset new-API credentials');
    // Whoever asked in the meantime may still get the old key: that answer must not be kept.
    clearCredentialCache();
    cached = { credentials, time: Date.now() };
    known = { source: credentials.source, isAccountSilent: false, hasKey: true };
    return credentials;
  });
}
