import { createRequire } from 'node:module';
import type { Entry } from '@napi-rs/keyring';

/** The operating system's own store for secrets. */
export interface KeyStore {
  /** False when there is none, or when it cannot be loaded; the other members then throw. */
  isAvailable(): boolean;
  get(service: string, account: string): string | null;
  set(service: string, account: string, value: string): void;
  /** True when there was something to delete. */
  delete(service: string, account: string): boolean;
}

type EntryClass = typeof Entry;

let loaded: EntryClass | null | undefined;

/** Loaded on first use; a system without a key store is asked only once. */
function load(): EntryClass | null {
  if (loaded !== undefined) return loaded;
  try {
    const keyring = createRequire(import.meta.url)('@napi-rs/keyring') as { Entry: EntryClass };
    entry(keyring.Entry, 'availability', 'probe').getPassword();
    loaded = keyring.Entry;
  } catch {
    loaded = null;
  }
  return loaded;
}

function entry(EntryOf: EntryClass, service: string, account: string): Entry {
  // Linux would else fall back to a store in memory that forgets everything with the next start.
  return new EntryOf(service, account, { linux: { store: 'secret-service' } });
}

function open(service: string, account: string): Entry {
  const EntryOf = load();
  if (!EntryOf) throw new Error('This system has no key store');
  return entry(EntryOf, service, account);
}

export const keyStore: KeyStore = {
  isAvailable: () => load() !== null,
  get: (service, account) => open(service, account).getPassword() ?? null,
  set: (service, account, value) => open(service, account).setPassword(value),
  delete: (service, account) => open(service, account).deletePassword(),
};
