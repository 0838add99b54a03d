import { randomUUID } from 'node:crypto';
import { isPlainObject } from '../../common/json';
import {
  type AppSettings,
  isKeyPlaceholder,
  KEYCHAIN_PLACEHOLDER,
  type McpServerConfig,
} from '../../common/settings';
import { kindOf, showsSecret } from '../../platform/secrets';
import { secretStore } from '../account';
import { mapSecretTexts, parseMcpArgs } from './toolServerTexts';

export const NEWAPI_KEYCHAIN_SERVICE = 'tessaloom-newapi';
export const DEFAULT_KEYCHAIN_ACCOUNT = 'default';
export const WEB_SEARCH_KEYCHAIN_SERVICE = 'tessaloom-searxng';
const ROUTES_KEYCHAIN_SERVICE = 'tessaloom-routes';
const TOOL_SERVERS_KEYCHAIN_SERVICE = 'tessaloom-tool-servers';
/** Names of headers and variables that hold a secret, wherever the word stands: "TOKEN_GITHUB", "NPM_AUTH". */
const SECRET_NAME = /auth|cookie|credential|key|passw|secret|token/i;

/** A placeholder stays one under whatever name the user gives it. */
function isSecret(name: string, value: string): boolean {
  return isKeyPlaceholder(value) || SECRET_NAME.test(name) || !!kindOf(name) || showsSecret(value);
}

type OldSettings = AppSettings & { apiKey?: string };

/** A key as the file holds it; digits alone may stand there without quotes. */
function keyOf(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
}

/** A copy of the record in which `map` has replaced every key. */
function mapKeys(
  settings: AppSettings,
  map: (value: string, service: string, account: string) => string,
): AppSettings {
  const { apiKey: oldKey, ...mapped }: OldSettings = settings;
  // Settings of the first versions held the gateway key at the top. It is used as long as the new place is empty.
  const typed = keyOf(settings.newApi.apiKey);
  const gatewayKey = typed && !isKeyPlaceholder(typed) ? typed : keyOf(oldKey) || typed;
  if (gatewayKey) {
    const apiKey = map(gatewayKey, NEWAPI_KEYCHAIN_SERVICE, DEFAULT_KEYCHAIN_ACCOUNT);
    mapped.newApi = { ...settings.newApi, apiKey };
  }
  const searchKey = keyOf(settings.searxng.key);
  if (searchKey) {
    const key = map(searchKey, WEB_SEARCH_KEYCHAIN_SERVICE, DEFAULT_KEYCHAIN_ACCOUNT);
    mapped.searxng = { ...settings.searxng, key };
  }
  // The entries of a list have accounts of their own, which their placeholders name.
  const mapListed = (value: string, service: string) => {
    const key = keyOf(value);
    return key ? map(key, service, accountOf(key) ?? randomUUID()) : value;
  };
  const mapNamed = (values: Record<string, string> | undefined, service: string) => {
    if (!isPlainObject(values)) return undefined;
    const entries = Object.entries(values).map(
      ([name, value]) => [name, isSecret(name, keyOf(value)) ? mapListed(value, service) : value] as const,
    );
    return Object.fromEntries(entries);
  };
  mapped.proxyRoutes = settings.proxyRoutes.map((route) => ({
    ...route,
    apiKey: mapListed(route.apiKey, ROUTES_KEYCHAIN_SERVICE),
    extraHeaders: mapNamed(route.extraHeaders, ROUTES_KEYCHAIN_SERVICE),
  }));
  mapped.mcpServers = settings.mcpServers.map((server) => ({
    ...server,
    ...mapSecretTexts(server, (text) => mapListed(text, TOOL_SERVERS_KEYCHAIN_SERVICE)),
    env: mapNamed(server.env, TOOL_SERVERS_KEYCHAIN_SERVICE),
    headers: mapNamed(server.headers, TOOL_SERVERS_KEYCHAIN_SERVICE),
  }));
  return mapped;
}

function accountOf(key: string): string | undefined {
  return isKeyPlaceholder(key) ? key.split(':')[1] : undefined;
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
 * Typed keys go to the key store and leave a placeholder, and keys whose placeholder `before` had and `next` has not
 * are deleted there. `write` gets what may stand in the settings file; when it fails, the store is as it was.
 */
export async function moveKeysToStore(
  next: AppSettings,
  before: AppSettings,
  write: (settings: AppSettings) => Promise<void>,
): Promise<AppSettings> {
  const inUse = new Set<string>();
  /** Service, account and key; a blank key deletes. */
  const changes: [string, string, string][] = [];
  const moved = mapKeys(next, (value, service, account) => {
    inUse.add(`${service}/${account}`);
    if (!isKeyPlaceholder(value)) changes.push([service, account, value]);
    return placeholderOf(account);
  });
  mapKeys(before, (value, service, account) => {
    const isGone = isKeyPlaceholder(value) && !inUse.has(`${service}/${account}`);
    if (isGone) changes.push([service, account, '']);
    return value;
  });
  const replaced: typeof changes = [];
  try {
    for (const [service, account, key] of changes) {
      replaced.push([service, account, (await secretStore.getKey(service, account)) ?? '']);
      await secretStore.storeKey(service, account, key);
    }
    await write(moved);
  } catch (error) {
    for (const key of replaced) await secretStore.storeKey(...key).catch(() => undefined);
    throw error;
  }
  return moved;
}

/** What a window may see. */
export function withoutKeys(settings: AppSettings): AppSettings {
  return mapKeys(settings, (value, _, account) => (isKeyPlaceholder(value) ? value : placeholderOf(account)));
}

/** A tool server with its secrets in place of their placeholders: for its connection alone, never for a window. */
export async function withServerKeys(server: McpServerConfig): Promise<McpServerConfig> {
  const args = parseMcpArgs(server.args);
  return {
    ...server,
    command: await readKey(server.command),
    ...(args.some(isKeyPlaceholder) && { args: JSON.stringify(await Promise.all(args.map(readKey))) }),
    env: await readKeys(server.env),
    headers: await readKeys(server.headers),
  };
}

async function readKeys(values: Record<string, string> | undefined) {
  if (!values) return undefined;
  const read: Record<string, string> = {};
  // Numbers may stand there too, but variables and headers are texts.
  for (const [name, value] of Object.entries(values)) read[name] = await readKey(String(value));
  return read;
}

async function readKey(text: string): Promise<string> {
  const account = accountOf(text);
  return account ? ((await secretStore.getKey(TOOL_SERVERS_KEYCHAIN_SERVICE, account)) ?? '') : text;
}
