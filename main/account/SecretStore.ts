import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { rename, rm } from 'node:fs/promises';
import { hostname, userInfo } from 'node:os';
import { join } from 'node:path';
import { type KeyStore, keyStore } from '../../platform/desktop';
import { homeFolder, readTextIfThere, withKeyedLock, writeFileAtomic } from '../../platform/files';
import { rememberSecret } from '../../platform/secrets';
import { getAppDir } from '../folders';
import { tellOfDamagedFile } from '../shell';

/** Values by service, then by account. */
type Secrets = Record<string, Record<string, string>>;

/**
 * Secrets by service and account: in the system's key store where that works, else in an encrypted file
 * that only the same user on the same machine can read.
 */
export class SecretStore {
  private isTold = false;

  constructor(private readonly native: KeyStore | null = systemKeyStore()) {}

  /** A blank value deletes the entry. */
  async storeKey(service: string, account: string, value: string): Promise<void> {
    const secret = value.trim();
    if (!secret) {
      await this.deleteKey(service, account);
      return;
    }
    rememberSecret(secret);
    const isStored = this.tryNative((store) => {
      store.set(service, account, secret);
      return true;
    });
    if (isStored) {
      await this.deleteFallbackKey(service, account);
      return;
    }
    await this.changeFile((secrets) => {
      secrets[service] = { ...secrets[service], [account]: secret };
      return true;
    });
  }

  async getKey(service: string, account: string): Promise<string | null> {
    // The file holds an entry only while the key store refused it, so that one is the newer of the two.
    const secrets = await readFallbackSecrets().catch((): Secrets => ({}));
    if (!secrets) this.tellOfUnreadableFile();
    const secret = secrets?.[service]?.[account] ?? this.tryNative((store) => store.get(service, account));
    if (!secret) return null;
    rememberSecret(secret);
    return secret;
  }

  /** Whether there was something to delete. */
  async deleteKey(service: string, account: string): Promise<boolean> {
    const fromNative = this.tryNative((store) => store.delete(service, account)) ?? false;
    const fromFile = await this.deleteFallbackKey(service, account);
    return fromNative || fromFile;
  }

  /** Another host or user name is enough. Where the key store works, such a file is a leftover that nobody misses. */
  private tellOfUnreadableFile(): void {
    if (this.isTold || this.native?.isAvailable()) return;
    this.isTold = true;
    tellOfDamagedFile('notification.secretsUnreadable', secretsFile());
  }

  private tryNative<Result>(work: (store: KeyStore) => Result): Result | undefined {
    try {
      return this.native?.isAvailable() ? work(this.native) : undefined;
    } catch {
      // A locked or broken key store: the file stands in.
      return undefined;
    }
  }

  private deleteFallbackKey(service: string, account: string): Promise<boolean> {
    return this.changeFile((secrets) => {
      const accounts = secrets[service];
      if (accounts?.[account] === undefined) return false;
      delete accounts[account];
      if (Object.keys(accounts).length === 0) delete secrets[service];
      return true;
    });
  }

  /** Changes of the file wait for each other: of two deletions at once, neither may bring a secret back. */
  private changeFile(change: (secrets: Secrets) => boolean): Promise<boolean> {
    const file = secretsFile();
    return withKeyedLock(file, async () => {
      const stored = await readFallbackSecrets();
      const secrets = stored ?? {};
      if (!change(secrets)) return false;
      // What cannot be decrypted may be readable again one day, under the old host or user name.
      if (!stored) await rename(file, `${file}.unreadable-${Date.now()}`);
      if (Object.keys(secrets).length === 0) await rm(file, { force: true });
      else await writeFallbackSecrets(secrets);
      return true;
    });
  }
}

function systemKeyStore(): KeyStore | null {
  return process.platform === 'linux' ? null : keyStore;
}

function secretsFile(): string {
  return join(getAppDir(), 'secrets.enc');
}

/** The content of the file; undefined when it cannot be decrypted. Fails when the system does not let us read it. */
async function readFallbackSecrets(): Promise<Secrets | undefined> {
  const payload = await readTextIfThere(secretsFile());
  if (payload === undefined) return {};
  try {
    return JSON.parse(decrypt(payload));
  } catch {
    return undefined;
  }
}

function writeFallbackSecrets(secrets: Secrets): Promise<void> {
  return writeFileAtomic(secretsFile(), encrypt(JSON.stringify(secrets)), { mode: 0o600, durable: true });
}

function encrypt(text: string): string {
  const iv = randomBytes(12);
  const cipher = createCipheriv('aes-256-gcm', machineKey(), iv);
  const content = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  const base64 = (bytes: Buffer) => bytes.toString('base64');
  return JSON.stringify({ iv: base64(iv), tag: base64(cipher.getAuthTag()), content: base64(content) });
}

function decrypt(payload: string): string {
  const { iv, tag, content } = JSON.parse(payload);
  if (!iv || !tag || !content) throw new Error('Invalid fallback secret payload');
  const decipher = createDecipheriv('aes-256-gcm', machineKey(), Buffer.from(iv, 'base64'), {
    authTagLength: 16,
  });
  decipher.setAuthTag(Buffer.from(tag, 'base64'));
  return decipher.update(content, 'base64', 'utf8') + decipher.final('utf8');
}

/** Made anew each time and stored nowhere. */
function machineKey(): Buffer {
  const home = homeFolder();
  const origin = [process.platform, process.arch, home, hostname(), userInfo().username].join(':');
  return createHash('sha256').update(origin).digest();
}

export const secretStore = new SecretStore();
