import { join } from 'node:path';
import { messageOf } from '../../common/errors';
import { isPlainObject, tryParseJson } from '../../common/json';
import { readTextIfThere, withKeyedLock, writeJsonAtomic } from '../../platform/files';
import { OssService, supabaseAuthService } from '../account';
import { getAppDir } from '../folders';
import { serviceConfig } from '../service-config';
import { getDefaultNewApiBaseUrl, getSettings, getVoiceSampleAddresses } from '../settings';
import { STOCK_MEDIA_HOSTS } from '../stock';

/** With the program's data, never in a project: that may come from a stranger. */
interface StoredHosts {
  /** Those that the user has allowed. */
  allowed: string[];
  /** That of the account's storage: known also while it cannot be asked. */
  storage?: string;
}

export interface WebMediaHosts {
  /** From these, media load by themselves. */
  all: string[];
  /** Among them those of the services that the user has set up, which may lie in his own network. */
  own: string[];
}

const listeners = new Set<(hosts: string[]) => void>();
let read: { file: string; stored: StoredHosts } | undefined;

export async function findWebMediaHosts(): Promise<WebMediaHosts> {
  const { allowed, storage } = await readStored();
  const { hostedBaseUrl } = serviceConfig();
  const { baseUrl } = (await getSettings()).newApi;
  const services = [baseUrl, getDefaultNewApiBaseUrl(), hostedBaseUrl, ...getVoiceSampleAddresses()];
  const own = [...new Set(services.flatMap(hostOf))];
  return {
    own,
    all: [...new Set([...own, ...STOCK_MEDIA_HOSTS, ...(storage ? [storage] : []), ...allowed])],
  };
}

/** The user has asked for media of these hosts, and need not be asked again. */
export async function allowWebMediaHosts(hosts: readonly string[]): Promise<void> {
  await change((stored) => ({ ...stored, allowed: [...new Set([...stored.allowed, ...hosts])] }));
}

/** Calls the listener with all hosts whenever there are others. Answers the end of it. */
export function onWebMediaHosts(listener: (hosts: string[]) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Notes the host of the account's storage. Without an answer the next sign-in or start asks again. */
export async function learnStorageHost(): Promise<void> {
  try {
    const { loggedIn } = await supabaseAuthService.getCurrentSession();
    if (!loggedIn) return;
    const storage = new URL(await new OssService().signUrl('media')).host;
    if (storage !== (await readStored()).storage) await change((stored) => ({ ...stored, storage }));
  } catch (error) {
    console.warn('[web media] The storage of the account is not known:', messageOf(error));
  }
}

/** The same for each account that signs in. */
export function followAccountStorage(): () => void {
  return supabaseAuthService.onAccountChange(() => void learnStorageHost());
}

function hostOf(address = ''): string[] {
  return URL.canParse(address) ? [new URL(address).host] : [];
}

const storedFile = () => join(getAppDir(), 'web-media-hosts.json');

async function readStored(): Promise<StoredHosts> {
  const file = storedFile();
  if (read?.file === file) return read.stored;
  const found = tryParseJson((await readTextIfThere(file)) ?? '');
  const { allowed, storage } = isPlainObject(found) ? found : {};
  const stored = {
    allowed: Array.isArray(allowed) ? allowed.filter((host) => typeof host === 'string') : [],
    ...(typeof storage === 'string' && { storage }),
  };
  read = { file, stored };
  return stored;
}

async function change(make: (stored: StoredHosts) => StoredHosts): Promise<void> {
  const file = storedFile();
  await withKeyedLock(file, async () => {
    const stored = make(await readStored());
    await writeJsonAtomic(file, stored);
    read = { file, stored };
  });
  const { all } = await findWebMediaHosts();
  for (const listener of listeners) listener(all);
}
