/*
 * Checks that the store gives the same answers whether a secret lies in the system key store or in
 * the encrypted file. Passing null leaves the file alone in play; an in-memory key store with a
 * lock switch stands for the system's. A fresh HOME before the tests' bodies gives them a folder
 * of their own, so the file that one leaves behind is not met by the next. The later tests look at
 * the file itself: its mode, its damage and its removal.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { KeyStore } from '../../platform/desktop';
import { SecretStore } from './SecretStore';

let folder: string;
beforeEach(() => {
  process.env.HOME = mkdtempSync(join(tmpdir(), 'secrets-'));
  folder = join(process.env.HOME, '.tessaloom');
});

/**
 * While `isLocked` is set, `get`, `set` and `delete` throw by way of `name`, yet `isAvailable`
 * still says true. So the store meets a failing call, which it must catch, and not a missing key
 * store.
 */
class PlayedKeyStore implements KeyStore {
  values = new Map<string, string>();
  isLocked = false;
  isAvailable = () => true;
  get = (service: string, account: string) => this.values.get(this.name(service, account)) ?? null;
  set = (service: string, account: string, value: string) =>
    void this.values.set(this.name(service, account), value);
  delete = (service: string, account: string) => this.values.delete(this.name(service, account));

  private name(service: string, account: string): string {
    if (this.isLocked) throw new Error('locked');
    return `${service}/${account}`;
  }
}

describe.each([
  ['the encrypted file', () => null],
  ['the system key store', () => new PlayedKeyStore()],
])('with %s', (_, native) => {
  test('stores, reads and deletes; a blank value deletes too', async () => {
    const store = new SecretStore(native());
    await store.storeKey('gateway', 'default', ' key ');
    await store.storeKey('account', 'token', 'refresh');
    expect(await store.getKey('gateway', 'default')).toBe('key');
    expect(await store.getKey('gateway', 'other')).toBeNull();
    await store.storeKey('gateway', 'default', ' ');
    expect(await store.getKey('gateway', 'default')).toBeNull();
    expect(await store.deleteKey('account', 'token')).toBe(true);
    expect(await store.deleteKey('account', 'token')).toBe(false);
  });
});

test('the file is for its owner alone, hides its content and goes with its last entry', async () => {
  const store = new SecretStore(null);
  // Both writes begin at once on the same file. Without the lock around reading and writing, the
  // later one could overwrite the entry of the first.
  await Promise.all([
    store.storeKey('account', 'token', 'refresh'),
    store.storeKey('account', 'user', 'anna'),
  ]);
  const file = join(folder, 'secrets.enc');
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(readFileSync(file, 'utf8')).not.toContain('refresh');

  await Promise.all([store.deleteKey('account', 'token'), store.deleteKey('account', 'user')]);
  // The second deletion leaves no service in the object, so the file is removed and not written
  // empty.
  expect(readdirSync(folder)).toEqual([]);
});

test('a file that cannot be read is set aside, not lost', async () => {
  const store = new SecretStore(null);
  await store.storeKey('account', 'token', 'refresh');
  // This is not JSON, so decrypting fails: reading answers null and leaves the file alone. The
  // next `storeKey` renames it before writing a new one.
  writeFileSync(join(folder, 'secrets.enc'), 'written in another form');
  expect(await store.getKey('account', 'token')).toBeNull();
  await store.storeKey('gateway', 'default', 'key');
  expect(await store.getKey('gateway', 'default')).toBe('key');
  const aside = readdirSync(folder).find((name) => name.includes('unreadable'))!;
  expect(readFileSync(join(folder, aside), 'utf8')).toBe('written in another form');
});

test.each([
  ['once where the file stands in for a key store', null, 1],
  ['not where the key store works', new PlayedKeyStore(), 0],
])('the user hears of an unreadable file %s', async (_, native, times) => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  mkdirSync(folder);
  writeFileSync(join(folder, 'secrets.enc'), 'of another host');
  const store = new SecretStore(native);
  // Both reads find the file unreadable, but the first sets `isTold`, which silences the second.
  await Promise.all([store.getKey('account', 'token'), store.getKey('account', 'user')]);
  expect(warn).toHaveBeenCalledTimes(times);
  warn.mockRestore();
});

test('a value moves from the file to the system key store once that works', async () => {
  const native = new PlayedKeyStore();
  const store = new SecretStore(native);
  native.isLocked = true;
  await store.storeKey('gateway', 'default', 'old');
  expect(await store.getKey('gateway', 'default')).toBe('old');
  native.isLocked = false;
  // Once the key store has taken the value, the copy in the file is deleted. It was the only
  // entry, so the folder ends up empty.
  await store.storeKey('gateway', 'default', 'new');
  expect(await store.getKey('gateway', 'default')).toBe('new');
  expect(readdirSync(folder)).toEqual([]);

  // The key store keeps "new" while the file takes "newest". Reading looks into the file first, so
  // the older value does not win after unlocking.
  native.isLocked = true;
  await store.storeKey('gateway', 'default', 'newest');
  native.isLocked = false;
  expect(await store.getKey('gateway', 'default')).toBe('newest');
});
