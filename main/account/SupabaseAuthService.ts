import type { AccountUser } from '../../common/account';
import { messageOf } from '../../common/errors';
import { ownValue } from '../../common/json';
import { HostedClient, type HostedError, type HostedSession, type HostedUser } from '../remote';
import { translateMain } from '../requests';
import { type SecretStore, secretStore } from './SecretStore';

/** Who is signed in now. The access token never leaves the main process. */
export interface AccountSession {
  loggedIn: boolean;
  user?: AccountUser;
  accessToken?: string;
  error?: string;
}

const ACCOUNT_KEYCHAIN_SERVICE = 'tessaloom-supabase';
const REFRESH_TOKEN_ACCOUNT = 'refresh_token';
const USER_INFO_ACCOUNT = 'user_info';
const SESSION_REFRESH_MARGIN_SEC = 300;
const LONGEST_TIMER_MS = 2 ** 31 - 1;
/** A backend that fails later than this has made everybody wait, and is left alone for a while. */
const SLOW_FAILURE_MS = 1000;
const PAUSE_MS = 30_000;
const STORE_AGAIN_MS = 10_000;
const REFRESH_FAILED = 'Failed to refresh Supabase session';

type Refreshed = { user: AccountUser; accessToken: string };

/**
 * The account session of the main process: kept in memory, renewed before it expires, and brought back after
 * a restart from the refresh token in the secret store. A refresh token is spent by its use, so the one
 * that comes with each new session is stored at once.
 */
export class SupabaseAuthService {
  /** The last session could not be renewed because the backend did not answer: its user has not signed out. */
  isOutOfReach = false;

  private readonly client = new HostedClient(
    () => this.session?.access_token,
    (refused) => this.replaceRefusedToken(refused),
  );
  private session: HostedSession | undefined;
  private sessionRefreshPromise: Promise<Refreshed | null> | undefined;
  private signingOut: Promise<unknown> | undefined;
  private forgetting: Promise<unknown> | undefined;
  private lastSessionRefreshError: string | undefined;
  /** Rises with every sign-in and sign-out: what was asked for before must not come back after. */
  private era = 0;
  private renewal: NodeJS.Timeout | undefined;
  /** Until then no refresh is tried. */
  private pausedUntil = 0;
  private readonly listeners = new Set<() => void>();

  constructor(private readonly secrets: SecretStore = secretStore) {}

  /** Calls with the session's access token; signed out, with the program's public key. */
  getClient(): HostedClient {
    return this.client;
  }

  /**
   * Calls `listener` at once after every sign-in and sign-out, the backend's own refusals included. Adding it
   * twice changes nothing: modules that may load before this one do so at each use.
   */
  onAccountChange(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  async getCurrentSession(): Promise<AccountSession> {
    const { session } = this;
    if (!session) {
      const restored = await this.restoreSession();
      if (restored) return { loggedIn: true, ...restored };
      // A sign-in may have overtaken the attempt.
      return this.session ? this.getCurrentSession() : { loggedIn: false };
    }
    if (this.shouldRefreshSession(session)) {
      // The access token is good until it expires, whatever becomes of the refresh token.
      const refreshed = await this.refreshSessionOnce(session.refresh_token!, this.isExpired(session));
      if (refreshed) return { loggedIn: true, ...refreshed };
      if (this.session && this.session !== session) return this.getCurrentSession();
      if (this.isExpired(session) || !this.session)
        return { loggedIn: false, error: this.lastSessionRefreshError ?? REFRESH_FAILED };
    }
    return { loggedIn: true, user: toAccountUser(session.user!), accessToken: session.access_token };
  }

  /** Turns the stored refresh token into a session again. Null when there is none, or none that is accepted now. */
  async restoreSession(): Promise<Refreshed | null> {
    return this.once(async () => {
      const era = this.era;
      // Whoever asks during a sign-out, as films under way do, must not bring the session back.
      await this.forgetting?.catch(() => undefined);
      const refreshToken = await this.secrets.getKey(ACCOUNT_KEYCHAIN_SERVICE, REFRESH_TOKEN_ACCOUNT);
      return refreshToken && era === this.era ? this.refreshSessionWithToken(refreshToken, true) : null;
    });
  }

  async login(email: string, password: string): Promise<{ user: AccountUser } | { error: string }> {
    // A sign-out ends all sessions of the user, also one that begins before the backend hears of it.
    await this.signingOut;
    const { data, error } = await this.client.signIn(email, password);
    if (error) return { error: explain(error) };
    if (!data?.user) return { error: 'No session returned' };
    this.era++;
    const stored = this.keep(data);
    // Before waiting: whatever others keep of the old account must be gone when they meet the new one.
    this.tellListeners();
    await stored.catch(warnUnstored);
    return { user: toAccountUser(data.user) };
  }

  /** Signed out on this machine in any case, even when the backend cannot be told. */
  async logout(): Promise<void> {
    if (this.session) this.signingOut = this.client.signOut();
    await this.forget();
    await this.signingOut;
  }

  async changePassword(
    oldPassword: string,
    newPassword: string,
  ): Promise<{ message: string } | { error: string }> {
    const { loggedIn, user, error } = await this.getCurrentSession();
    if (!loggedIn || !user?.email) return { error: error ?? 'Sign in to change the password' };
    // The backend may accept a new password without looking at the old one. A client of its own leaves the session alone.
    const proof = await getAnonSupabaseClient().signIn(user.email, oldPassword);
    if (proof.error?.code === 'invalid_credentials') {
      return { error: translateMain('account.refusals.oldPassword') };
    }
    if (proof.error) return { error: explain(proof.error) };
    const changed = await this.client.changePassword(newPassword, oldPassword);
    return changed.error ? { error: explain(changed.error) } : { message: 'Password updated successfully' };
  }

  /** The backend may end a session before its time. Then the refresh token brings a new one, or the user is signed out. */
  private async replaceRefusedToken(refused: string): Promise<string | undefined> {
    const { session } = this;
    if (!session || session.access_token !== refused) return session?.access_token;
    if (session.refresh_token)
      return (await this.refreshSessionOnce(session.refresh_token, true))?.accessToken;
    await this.forget();
    return undefined;
  }

  private shouldRefreshSession({
    refresh_token: refreshToken,
    expires_at: expiresAt,
  }: HostedSession): boolean {
    return !!refreshToken && !!expiresAt && expiresAt - nowInSeconds() <= SESSION_REFRESH_MARGIN_SEC;
  }

  private isExpired({ expires_at: expiresAt }: HostedSession): boolean {
    return !!expiresAt && expiresAt <= nowInSeconds();
  }

  private refreshSessionOnce(refreshToken: string, clearOnFailure: boolean): Promise<Refreshed | null> {
    return this.once(() => this.refreshSessionWithToken(refreshToken, clearOnFailure));
  }

  /** One refresh at a time, shared by all who ask: its token works only once. */
  private async once(refresh: () => Promise<Refreshed | null>): Promise<Refreshed | null> {
    if (Date.now() < this.pausedUntil) return null;
    this.sessionRefreshPromise ??= refresh().finally(() => {
      this.sessionRefreshPromise = undefined;
    });
    return this.sessionRefreshPromise;
  }

  private async refreshSessionWithToken(
    refreshToken: string,
    clearOnFailure: boolean,
  ): Promise<Refreshed | null> {
    const era = this.era;
    const start = performance.now();
    const { data, error } = await this.client.refresh(refreshToken);
    if (era !== this.era) return null;
    if (data?.user) {
      // The session is good for this run, whether or not the disk takes it.
      await this.keep(data).catch(warnUnstored);
      return { user: toAccountUser(data.user), accessToken: data.access_token };
    }
    this.lastSessionRefreshError = error?.message ?? 'No user returned from refreshed Supabase session';
    // When the backend is merely out of reach, the token stays for the next attempt.
    this.isOutOfReach = !!error && !isRefusal(error);
    if (error && isRefusal(error)) {
      if (clearOnFailure) await this.forget();
    } else if (performance.now() - start > SLOW_FAILURE_MS) {
      this.pausedUntil = Date.now() + PAUSE_MS;
    }
    return null;
  }

  private async keep(session: HostedSession): Promise<void> {
    this.session = session;
    this.lastSessionRefreshError = undefined;
    this.isOutOfReach = false;
    this.renewInTime();
    await this.persist(session);
  }

  /** Goes on trying, on a full disk: the token that lies there is spent, and would end the session with the program. */
  private async persist(session: HostedSession): Promise<void> {
    try {
      // Both at once, so that a sign-out in the meantime deletes both.
      await Promise.all([this.persistSession(session), this.persistUser(toAccountUser(session.user!))]);
    } catch (error) {
      const again = () => {
        if (this.session === session) this.persist(session).catch(() => undefined);
      };
      setTimeout(again, STORE_AGAIN_MS).unref();
      throw error;
    }
  }

  private async persistSession({ refresh_token: refreshToken }: HostedSession): Promise<void> {
    if (refreshToken) await this.store(REFRESH_TOKEN_ACCOUNT, refreshToken);
  }

  private persistUser(user: AccountUser): Promise<void> {
    return this.store(USER_INFO_ACCOUNT, JSON.stringify(user));
  }

  private async forget(): Promise<void> {
    this.era++;
    this.session = undefined;
    this.isOutOfReach = false;
    clearTimeout(this.renewal);
    this.forgetting = this.clearStoredSession();
    this.tellListeners();
    await this.forgetting;
  }

  private async clearStoredSession(): Promise<void> {
    await Promise.all([
      this.secrets.deleteKey(ACCOUNT_KEYCHAIN_SERVICE, REFRESH_TOKEN_ACCOUNT),
      this.secrets.deleteKey(ACCOUNT_KEYCHAIN_SERVICE, USER_INFO_ACCOUNT),
    ]);
  }

  private store(account: string, value: string): Promise<void> {
    return this.secrets.storeKey(ACCOUNT_KEYCHAIN_SERVICE, account, value);
  }

  private tellListeners(): void {
    for (const listener of this.listeners) listener();
  }

  /** Renews the session while nobody asks for it, so that a long idle program stays signed in. */
  private renewInTime(): void {
    clearTimeout(this.renewal);
    const { refresh_token: refreshToken, expires_at: expiresAt } = this.session ?? {};
    if (!refreshToken || !expiresAt) return;
    const wait = (expiresAt - SESSION_REFRESH_MARGIN_SEC) * 1000 - Date.now();
    const renew = () => void this.getCurrentSession().catch(() => undefined);
    this.renewal = setTimeout(renew, Math.min(Math.max(wait, 30_000), LONGEST_TIMER_MS));
    this.renewal.unref();
  }
}

function warnUnstored(failure: unknown): void {
  console.warn('[account] The session is not stored yet:', messageOf(failure));
}

function nowInSeconds(): number {
  return Math.floor(Date.now() / 1000);
}

/** Any other status, and a page without a code of the backend's own, come from something on the way. */
function isRefusal({ status = 0, code }: HostedError): boolean {
  return [400, 401, 403].includes(status) && code !== undefined;
}

/** The backend speaks English. What users meet again and again has words of ours, by its code. */
const KNOWN_REFUSALS: Record<string, string> = {
  invalid_credentials: 'account.refusals.credentials',
  email_not_confirmed: 'account.refusals.unconfirmed',
  user_banned: 'account.refusals.banned',
  over_request_rate_limit: 'account.refusals.tooOften',
  weak_password: 'account.refusals.weakPassword',
  same_password: 'account.refusals.samePassword',
  email_address_invalid: 'account.refusals.email',
};

/** In the user's language, or in the backend's own words where it is the backend that spoke. */
function explain({ status, code = '', message }: HostedError): string {
  if (status === undefined) return translateMain('failures.unreachable', { message });
  const text = ownValue(KNOWN_REFUSALS, code);
  return text ? translateMain(text) : message;
}

function toAccountUser(user: HostedUser): AccountUser {
  const { name, avatar_url: avatarUrl } = user.user_metadata ?? {};
  return { id: user.id, email: user.email, name, avatarUrl, createdAt: user.created_at };
}

export const supabaseAuthService = new SupabaseAuthService();

const anonymousClient = new HostedClient();

/** For the public tables, which need no account. */
export function getAnonSupabaseClient(): HostedClient {
  return anonymousClient;
}
