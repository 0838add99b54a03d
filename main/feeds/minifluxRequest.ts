import { textOf, tryParseJson } from '../../common/json';
import { supabaseAuthService } from '../account';
import { FunctionHttpError, NoAnswer, RequestTimeout } from '../remote';

const PROXY_TIMEOUT_MS = 30_000;
/** No feed, and no page of articles, may be larger. */
export const LARGEST_ANSWER = 10 * 1024 * 1024;

/** Only signing in mends it. */
export class SignedOutError extends Error {
  override readonly name = 'SignedOutError';
  constructor() {
    super('Not authenticated with Supabase. Please log in.');
  }
}

/** The feed server, or the function before it, has answered with a failure. */
export class FeedServerError extends Error {
  override readonly name = 'FeedServerError';
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message);
  }
}

/** The feed server did not answer in time. */
export class FeedServerSilent extends Error {
  override readonly name = 'FeedServerSilent';
  constructor() {
    super('Request timed out. The Miniflux proxy may not be deployed or is unavailable.');
  }
}

/** Asks the user's feed server, which is reached through the hosted service alone. */
export async function minifluxRequest<Data>(
  path: string,
  { method = 'GET', body, signal }: { method?: string; body?: object; signal?: AbortSignal } = {},
): Promise<Data> {
  await requireAccount();
  const limits = { within: PROXY_TIMEOUT_MS, maxBytes: LARGEST_ANSWER, signal };
  try {
    return await supabaseAuthService
      .getClient()
      .invoke<Data>('miniflux-proxy', { path, method, body }, limits);
  } catch (error) {
    if (error instanceof RequestTimeout) throw new FeedServerSilent();
    if (!(error instanceof FunctionHttpError)) throw error;
    // The account may have been ended elsewhere.
    if (error.status === 401) await requireAccount();
    throw new FeedServerError(readResponseErrorText(error.body, error.status), error.status);
  }
}

/** What a refusal says about itself. */
export function readResponseErrorText(body: string, status: number): string {
  const { error, error_message: message } = (tryParseJson(body) ?? {}) as Record<string, unknown>;
  return textOf(error) ?? textOf(message) ?? `HTTP ${status}`;
}

async function requireAccount(): Promise<void> {
  const { loggedIn, error } = await supabaseAuthService.getCurrentSession();
  if (loggedIn) return;
  if (!supabaseAuthService.isOutOfReach) throw new SignedOutError();
  // To sign in would not help.
  throw Object.assign(new NoAnswer(error ?? 'No answer from the account service'), { code: 'EHOSTUNREACH' });
}
