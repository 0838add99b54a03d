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

/** It belongs to an account, and this version has none. */
class NoCloudStorage extends Error {
  readonly code = 'NO_CLOUD_STORAGE';

  constructor() {
    super('This version has no cloud storage');
  }
}

const STS_EXPIRY_MARGIN_MS = 300_000;

/** Keeps the storage credentials of the signed-in account and renews them shortly before they expire. */
export class StsCredentialManager {
  private cached: StsCredentials | undefined;
  private refreshPromise: Promise<StsCredentials> | undefined;

  constructor() {
    supabaseAuthService.onAccountChange(() => this.invalidate());
  }

  async getCredentials(): Promise<StsCredentials> {
    if (!hasHostedService()) throw new NoCloudStorage();
    const { loggedIn } = await supabaseAuthService.getCurrentSession();
    if (!loggedIn) throw new Error('Sign in to enable cloud storage');
    if (this.cached && Date.now() <= Date.parse(this.cached.expiration) - STS_EXPIRY_MARGIN_MS)
      return this.cached;
    return this.refreshPromise ?? this.fetch();
  }

  /** Forgets the credentials, and those that are on their way. */
  invalidate(): void {
    this.cached = undefined;
    this.refreshPromise = undefined;
  }

  private fetch(): Promise<StsCredentials> {
    const fetching = fetchCredentials()
      .then((credentials) => {
        if (this.refreshPromise === fetching) this.cached = credentials;
        return credentials;
      })
      .finally(() => {
        if (this.refreshPromise === fetching) this.refreshPromise = undefined;
      });
    this.refreshPromise = fetching;
    return fetching;
  }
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
