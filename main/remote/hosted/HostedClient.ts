import { messageOf } from '../../../common/errors';
import { isPlainObject, textOf } from '../../../common/json';
import { hideSecrets } from '../../../platform/secrets';
import { serviceConfig } from '../../service-config';
import { NonsenseAnswer, parseAnswer } from '../parseAnswer';
import { NoAnswer, type RequestOptions, request } from '../request';
import { trimTrailingSlashes } from '../trimTrailingSlashes';
import { FunctionHttpError, FunctionRelayError } from './functionErrors';
import { type ListCondition, searchOf, type TableQuery } from './tableQuery';

export interface HostedUser {
  id: string;
  email?: string;
  created_at?: string;
  user_metadata?: { name?: string; avatar_url?: string };
}

export interface HostedSession {
  access_token: string;
  refresh_token?: string;
  /** Seconds since the epoch. */
  expires_at?: number;
  user?: HostedUser;
}

export interface HostedError {
  message: string;
  code?: string;
  /** Absent when the backend could not be reached, also when something on the way answered in its place. */
  status?: number;
  /** What failed on the way there or back. */
  cause?: unknown;
}

/** This version was built without an account service. */
class NoHostedService extends NoAnswer {
  readonly code = 'NO_HOSTED_SERVICE';

  constructor() {
    super('This version has no account service');
  }
}

/** The backend has answered that it cannot answer. */
class ServiceDown extends Error {
  override readonly name = 'ServiceDown';
}

/** For callers who throw what they were answered: the user is told by its cause. */
export function hostedFailure({ message, status = 0, cause }: HostedError, words = message): Error {
  return new Error(words, { cause: status >= 500 ? new ServiceDown(message) : cause });
}

/** What a table answers. Reads never throw. */
export interface HostedAnswer<Data> {
  data: Data | null;
  error: HostedError | null;
  /** All matching rows, when the query asked for the count. */
  count: number | null;
}

/** For callers who throw instead; `failure` says what has failed. */
export function rowsOf<Row>({ data, error }: HostedAnswer<Row[]>, failure?: string): Row[] {
  if (error) throw hostedFailure(error, failure && `${failure}: ${error.message}`);
  return data ?? [];
}

/** The code of a single row that is not there. */
export const NO_SINGLE_ROW = 'PGRST116';

/** What a caller may set for a call: how long it takes at most (15 s), how large its answer may be, and its end. */
type CallLimits = Pick<RequestOptions, 'within' | 'maxBytes' | 'signal'>;

interface CallOptions {
  body?: object;
  headers?: Record<string, string>;
  limits?: CallLimits;
}

const HOSTED_TIMEOUT_MS = 15_000;
/** Longer lists make the address too long for some proxies. */
const LONGEST_LIST = 100;

/**
 * The hosted backend: sign-in, tables and functions. Calls carry the access token that `token` gives at
 * that moment, or the public key of the program: signed out, the public tables can still be read.
 */
export class HostedClient {
  /** `renew` answers a new access token for one that the backend refuses, or nothing when the user is signed out now. */
  constructor(
    private readonly token: () => string | undefined = () => undefined,
    private readonly renew?: (refused: string) => Promise<string | undefined>,
  ) {}

  signIn(email: string, password: string): Promise<HostedAnswer<HostedSession>> {
    return this.newSession('password', { email, password });
  }

  /** The refresh token is spent by this; the new session holds the next one. */
  refresh(refreshToken: string): Promise<HostedAnswer<HostedSession>> {
    return this.newSession('refresh_token', { refresh_token: refreshToken });
  }

  changePassword(password: string, currentPassword: string): Promise<HostedAnswer<HostedUser>> {
    return this.ask('PUT', '/auth/v1/user', { body: { password, currentPassword } });
  }

  signOut(): Promise<HostedAnswer<unknown>> {
    return this.ask('POST', '/auth/v1/logout');
  }

  async read<Row>(table: string, query: TableQuery = {}): Promise<HostedAnswer<Row[]>> {
    const long = query.where?.find(
      (condition): condition is ListCondition => condition[1] === 'in' && condition[2].length > LONGEST_LIST,
    );
    if (long) return this.readInRuns(table, query, long);

    const headers: Record<string, string> = query.count ? { Prefer: 'count=exact' } : {};
    const answer = await this.ask<Row[]>('GET', `/rest/v1/${table}?${searchOf(query)}`, { headers });
    // A page that begins after the last row.
    return answer.error?.status === 416 ? { data: [], error: null, count: answer.count } : rowsOnly(answer);
  }

  /** Every row, however few the backend gives at once. The order must tell all rows apart. */
  async readAll<Row>(
    table: string,
    query: TableQuery & Required<Pick<TableQuery, 'order'>>,
  ): Promise<HostedAnswer<Row[]>> {
    const rows: Row[] = [];
    for (;;) {
      const answer = await this.read<Row>(table, { ...query, offset: rows.length, count: true });
      if (!answer.data) return answer;
      rows.push(...answer.data);
      const isLast = answer.data.length === 0 || rows.length >= (answer.count ?? 0);
      if (isLast) return { data: rows, error: null, count: rows.length };
    }
  }

  /** The one row that fits; none or several are an error with the code `NO_SINGLE_ROW`. */
  async readOne<Row>(table: string, query: TableQuery): Promise<HostedAnswer<Row>> {
    const { data, error } = await this.read<Row>(table, { ...query, limit: 2 });
    if (error) return { data: null, error, count: null };
    if (data?.length === 1) return { data: data[0]!, error: null, count: null };
    return fail({
      message: `${data?.length ? 'Several rows' : 'No row'} instead of one`,
      code: NO_SINGLE_ROW,
    });
  }

  insert(table: string, rows: object | object[]): Promise<HostedAnswer<null>> {
    return this.ask('POST', `/rest/v1/${table}`, { body: rows, headers: { Prefer: 'return=minimal' } });
  }

  /** Calls a procedure of the database that answers rows. */
  async call<Row>(procedure: string, args: object): Promise<HostedAnswer<Row[]>> {
    return rowsOnly(await this.ask<Row[]>('POST', `/rest/v1/rpc/${procedure}`, { body: args }));
  }

  /** Calls a hosted function; fails with one of the two function errors, or because nothing answered. */
  async invoke<Data>(name: string, body?: object, limits?: CallLimits): Promise<Data> {
    const response = await this.send('POST', `/functions/v1/${name}`, { body, limits });
    const text = await response.text();
    if (response.headers.get('x-relay-error') === 'true') throw new FunctionRelayError(text);
    if (!response.ok) throw new FunctionHttpError(response.status, text);
    return (text ? parseAnswer(text) : null) as Data;
  }

  private async newSession(grant: string, body: object): Promise<HostedAnswer<HostedSession>> {
    const answer = await this.ask<HostedSession & { expires_in?: number }>(
      'POST',
      `/auth/v1/token?grant_type=${grant}`,
      { body },
    );
    const { expires_in: lifetime, ...session } = answer.data ?? { access_token: '' };
    if (!session.access_token) return { ...answer, data: null };
    // By the clock of this machine, which may differ from the backend's by hours.
    if (lifetime !== undefined) session.expires_at = Math.floor(Date.now() / 1000) + lifetime;
    return { ...answer, data: session };
  }

  private async readInRuns<Row>(
    table: string,
    query: TableQuery,
    long: ListCondition,
  ): Promise<HostedAnswer<Row[]>> {
    const [column, operator, values] = long;
    const rows: Row[] = [];
    for (let start = 0; start < values.length; start += LONGEST_LIST) {
      const run: ListCondition = [column, operator, values.slice(start, start + LONGEST_LIST)];
      const where = query.where!.map((condition) => (condition === long ? run : condition));
      const answer = await this.read<Row>(table, { ...query, where });
      if (answer.error) return answer;
      rows.push(...(answer.data ?? []));
    }
    return { data: rows, error: null, count: rows.length };
  }

  private async ask<Data>(
    method: string,
    path: string,
    options: CallOptions = {},
  ): Promise<HostedAnswer<Data>> {
    try {
      const response = await this.send(method, path, options);
      const text = await response.text();
      const total = Number(response.headers.get('content-range')?.split('/')[1] ?? Number.NaN);
      const count = Number.isNaN(total) ? null : total;
      if (!response.ok) return { ...fail(readError(text, response.status)), count };
      return { data: text ? parseAnswer(text) : null, error: null, count };
    } catch (error) {
      return fail({ message: messageOf(error), cause: error });
    }
  }

  private async send(method: string, path: string, options: CallOptions): Promise<Response> {
    const token = this.token();
    const response = await this.sendWith(token, method, path, options);
    // Signing in, renewing and signing out answer for themselves.
    if (response.status !== 401 || !token || !this.renew || path.startsWith('/auth/')) return response;
    const renewed = await this.renew(token);
    if (!renewed || renewed === token) return response;
    await response.body?.cancel();
    return this.sendWith(renewed, method, path, options);
  }

  private async sendWith(
    token: string | undefined,
    method: string,
    path: string,
    options: CallOptions,
  ): Promise<Response> {
    const { hostedBaseUrl, hostedAnonKey } = serviceConfig();
    if (!hostedBaseUrl) throw new NoHostedService();
    const origin = trimTrailingSlashes(hostedBaseUrl);
    return request(origin + path, {
      method,
      headers: {
        apikey: hostedAnonKey,
        ...(options.body && { 'Content-Type': 'application/json' }),
        ...options.headers,
      },
      body: options.body && JSON.stringify(options.body),
      auth: { value: `Bearer ${token ?? hostedAnonKey}`, origin },
      within: HOSTED_TIMEOUT_MS,
      ...options.limits,
      redirects: 0,
    });
  }
}

/** Something on the way may have answered in the backend's place, in JSON too. */
function rowsOnly<Row>(answer: HostedAnswer<Row[]>): HostedAnswer<Row[]> {
  if (answer.error || (Array.isArray(answer.data) && answer.data.every(isPlainObject))) return answer;
  const message = 'The answer holds no rows';
  return fail({ message, cause: new NonsenseAnswer(message) });
}

function fail(error: HostedError): HostedAnswer<never> {
  return { data: null, error: { ...error, message: hideSecrets(error.message) }, count: null };
}

function readError(text: string, status: number): HostedError {
  try {
    const { msg, message, error_description: description, ...codes } = JSON.parse(text);
    const told = textOf(msg) ?? textOf(message) ?? textOf(description);
    return { message: told ?? `HTTP ${status}`, code: codes.error_code ?? codes.code ?? codes.error, status };
  } catch {
    if (!text) return { message: `HTTP ${status}`, status };
    const isPage = /^\s*</.test(text);
    return { message: isPage ? `HTTP ${status}` : text.trim().slice(0, 200) };
  }
}
