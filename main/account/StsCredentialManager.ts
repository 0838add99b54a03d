import { FunctionHttpError, formatEdgeFunctionError } from '../remote';
import { hasHostedService } from '../service-config';
import { supabaseAuthService } from './SupabaseAuthService';

/** Short-lived keys of the account's cloud storage. */
export interface StsCredentials {
  accessKeyId: string;
  accessKeySecret: string;
  securityToken: string;
  /** ISO time */
  expiration: string;
  region: string;
  bucket: string;
  endpoint?: string;
}

/** It belongs to an account: nobody is signed in, or this version has none. */
export class NoCloudStorage extends Error {
  readonly code = 'NO_CLOUD_STORAGE';
}

const STS_EXPIRY_MARGIN_MS = 300_000;
const PAUSE_AFTER_FAILURE_MS = 30_000;

interface Kept {
  credentials: StsCredentials;
  /** When they have lost half of their time: an address that they sign ends with them, and services queue for long. */
  renewAt: number;
}

/** Keeps the storage credentials of the signed-in account, and renews them in time. */
export class StsCredentialManager {
  private cached: Kept | undefined;
  private refreshPromise: Promise<StsCredentials> | undefined;

  constructor() {
    supabaseAuthService.onAccountChange(() => this.invalidate());
  }

  async getCredentials(): Promise<StsCredentials> {
    if (!hasHostedService()) throw new NoCloudStorage('This version has no cloud storage');
    const { loggedIn } = await supabaseAuthService.getCurrentSession();
    if (!loggedIn) throw new NoCloudStorage('Sign in to enable cloud storage');
    const { cached } = this;
    const isFresh = cached && Date.now() < cached.renewAt;
    if (isFresh) return cached.credentials;
    const renewal = this.refreshPromise ?? this.fetch();
    const lastsOn = cached && Date.now() <= latestRenewal(cached.credentials);
    return lastsOn ? renewal.catch(() => this.keepFor(cached)) : renewal;
  }

  /** The old ones serve on when an early renewal fails, unless the account has changed meanwhile. */
  private async keepFor(cached: Kept): Promise<StsCredentials> {
    if (this.cached !== cached) return this.getCredentials();
    const soon = Date.now() + PAUSE_AFTER_FAILURE_MS;
    cached.renewAt = Math.min(soon, latestRenewal(cached.credentials));
    return cached.credentials;
  }

  /** Forgets the credentials, and those that are on their way. */
  invalidate(): void {
    this.cached = undefined;
    this.refreshPromise = undefined;
  }

  private fetch(): Promise<StsCredentials> {
    const fetching = fetchCredentials()
      .then((credentials) => {
        if (this.refreshPromise === fetching) this.cached = { credentials, renewAt: renewalOf(credentials) };
        return credentials;
      })
      .finally(() => {
        if (this.refreshPromise === fetching) this.refreshPromise = undefined;
      });
    this.refreshPromise = fetching;
    return fetching;
  }
}

const latestRenewal = ({ expiration }: StsCredentials) => Date.parse(expiration) - STS_EXPIRY_MARGIN_MS;

/** Counted from now, when they have arrived. */
function renewalOf(credentials: StsCredentials): number {
  const now = Date.now();
  return Math.min((now + Date.parse(credentials.expiration)) / 2, latestRenewal(credentials));
}

async function fetchCredentials(): Promise<StsCredentials> {
  let credentials: StsCredentials | null;
  try {
    credentials = await supabaseAuthService.getClient().invoke<StsCredentials | null>('oss-sts');
  } catch (error) {
    const reason = error instanceof FunctionHttpError ? error.reason : undefined;
    throw new Error(`Failed to obtain storage credentials: ${reason ?? formatEdgeFunctionError(error)}`);
  }
  if (!credentials?.accessKeyId) throw new Error('Empty response from storage credentials endpoint');
  return credentials;
}

export const stsCredentialManager = new StsCredentialManager();
