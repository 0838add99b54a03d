import { isIP } from 'node:net';
import { Agent, buildConnector, type Dispatcher } from 'undici';
import {
  AddressRefused,
  afterAwake,
  isPrivateAddress,
  lookupPublic,
  mayLeadInside,
  noteConnection,
  ProxyRefused,
} from '../../platform/network';
import { ProxyDispatcher } from '../../platform/network/proxy/ProxyDispatcher';
import { rememberSecret } from '../../platform/secrets';
import { serviceConfig } from '../service-config';
import { AnswerTooLarge, parseAnswer } from './parseAnswer';

export interface RequestOptions {
  method?: string;
  headers?: Record<string, string>;
  /** A text, bytes, a blob or a form: something that can be sent again after a redirect. */
  body?: string | Uint8Array<ArrayBuffer> | Blob | FormData | URLSearchParams;
  signal?: AbortSignal;
  /** Milliseconds until the headers must have arrived, without those of a computer asleep. No limit when absent. */
  headersWithin?: number;
  /** As `headersWithin`, until the whole body must have been read. */
  within?: number;
  /** As `headersWithin`, for each silence: until the headers arrive, and then between two pieces of the body. */
  silentFor?: number;
  /** Largest body accepted, in bytes. */
  maxBytes?: number;
  /** Redirects followed (default 10). With 0 the redirect itself is the answer. */
  redirects?: number;
  /**
   * A secret header (default "Authorization") and the address it belongs to. It goes only to that
   * address's origin, or the same one by https, whatever the request or a redirect names.
   */
  auth?: { value: string; origin: string; header?: string };
  /** For addresses named by a model or a web page: refuses local and private ones, at every hop. */
  publicOnly?: boolean;
  /**
   * The gateway that names the address, or may redirect there. It leads to itself and to public addresses; one that is
   * at home itself leads anywhere.
   */
  ledBy?: string;
  /** Throws to refuse an address; asked before every hop. */
  checkHop?: (url: URL) => void;
}

/** No response came, or only a part of it: the address is blank or bad, or the connection failed. */
export class NoAnswer extends Error {
  override readonly name = 'NoAnswer';
}

export class RequestTimeout extends Error {
  override readonly name = 'TimeoutError';
}

/** Whether two addresses share scheme, host and port. An address that does not parse shares nothing. */
export function isSameOrigin(first: string | URL, second: string | URL): boolean {
  if (!URL.canParse(first) || !URL.canParse(second)) return false;
  const origin = new URL(first).origin;
  return origin !== 'null' && origin === new URL(second).origin;
}

/** Whether an address leads by https to where the other leads by http: many servers send their visitors there. */
function isSaferForm(url: URL, address: string | URL): boolean {
  const open = String(address);
  return /^http:/i.test(open) && isSameOrigin(url, open.replace(/^http:/i, 'https:'));
}

/**
 * The one way out to remote services. Answers the response of any status, its body still to be read;
 * fails with `NoAnswer`, `RequestTimeout`, `AddressRefused` or the reason of the caller's signal. Its `json()` fails
 * with `NonsenseAnswer`.
 */
export async function request(address: string | URL, options: RequestOptions = {}): Promise<Response> {
  if (!URL.canParse(address)) throw new NoAnswer(address ? 'Invalid address' : 'This service is not set up');
  options.signal?.throwIfAborted();

  const limits = new AbortController();
  const limit: Limit = (within, reason = `request timed out after ${within}ms`) =>
    within === undefined
      ? () => undefined
      : afterAwake(within, () => limits.abort(new RequestTimeout(reason)));
  const beginSilence = () => limit(options.silentFor, `nothing came for ${options.silentFor}ms`);
  const endHeadersLimit = limit(options.headersWithin);
  const endBodyLimit = limit(options.within);
  const signal = options.signal ? AbortSignal.any([options.signal, limits.signal]) : limits.signal;

  try {
    const answer = await follow(new URL(address), options, signal, beginSilence);
    const response = watchBody(answer, signal, options.maxBytes, endBodyLimit, beginSilence);
    response.json = async () => parseAnswer(await response.text());
    return response;
  } catch (error) {
    endBodyLimit();
    throw error;
  } finally {
    endHeadersLimit();
  }
}

/** Begins a limit, and answers how to end it. */
type Limit = (within: number | undefined, reason?: string) => () => void;

async function follow(
  start: URL,
  options: RequestOptions,
  signal: AbortSignal,
  beginSilence: () => () => void,
): Promise<Response> {
  const headers = new Headers(options.headers);
  let { method = 'GET', body } = options;
  let url = start;
  for (let hops = 0; ; hops++) {
    options.checkHop?.(url);
    if (!/^(?:https?|data):$/.test(url.protocol))
      throw new AddressRefused(`Only web addresses are allowed, not ${url.protocol}`);
    const publicOnly = options.publicOnly || (await isLedOutside(url, options.ledBy));
    if (publicOnly) refusePrivate(url);
    const hopHeaders = new Headers(headers);
    const { auth } = options;
    if (auth && (isSameOrigin(url, auth.origin) || isSaferForm(url, auth.origin))) {
      setSecret(hopHeaders, auth.header ?? 'Authorization', auth.value);
    }

    const init = { method, headers: hopHeaders, body, signal, redirect: 'manual' as const };
    const endSilence = beginSilence();
    const response = await send(url, { ...init, dispatcher: dispatcherFor(url, publicOnly) }).finally(
      endSilence,
    );

    const target = response.headers.get('location');
    const isRedirect = [301, 302, 303, 307, 308].includes(response.status) && target !== null;
    if (!isRedirect || options.redirects === 0) return response;
    await response.body?.cancel();
    const { redirects = 10 } = options;
    if (hops >= redirects) throw new NoAnswer(`Too many redirects (max ${redirects})`);
    if (!URL.canParse(target, url)) throw new NoAnswer('The redirect names no valid address');

    const next = new URL(target, url);
    if (!isSameOrigin(url, next)) for (const name of ['authorization', 'cookie']) headers.delete(name);
    // An order is still to be taken where it is only sent on to the safer form.
    const becomesRead = response.status < 303 && method === 'POST' && !isSaferForm(next, url);
    if (response.status === 303 || becomesRead) {
      method = method === 'HEAD' ? 'HEAD' : 'GET';
      body = undefined;
      headers.delete('content-type');
    }
    url = next;
  }
}

function setSecret(headers: Headers, name: string, value: string): void {
  rememberSecret(value);
  try {
    headers.set(name, value);
  } catch {
    // The error itself quotes the whole value.
    throw new Error('The key holds characters that no key can have');
  }
}

async function send(url: URL, init: RequestInit & { dispatcher: Dispatcher }): Promise<Response> {
  try {
    // Looked up at each call: the agents' runtime may have put a wrapper in its place that repairs chat requests.
    return await globalThis.fetch(url.href, init);
  } catch (error) {
    if (init.signal?.aborted) throw init.signal.reason;
    const cause = (error as Error).cause as (Error & { code?: string }) | undefined;
    if (cause instanceof AddressRefused) throw cause;
    // Without the path, which may hold a token.
    const words = cause instanceof ProxyRefused ? cause.message : cause?.code;
    const reason = words || cause?.message || (error as Error).message;
    throw new NoAnswer(`Cannot reach ${url.host}: ${reason}`, { cause: error });
  }
}

/** The same response with its bytes counted; `onEnd` is called once nothing more will come. */
function watchBody(
  response: Response,
  signal: AbortSignal,
  maxBytes = Number.POSITIVE_INFINITY,
  onEnd: () => void,
  beginSilence: () => () => void,
): Response {
  if (!response.body) {
    onEnd();
    return response;
  }
  const reader = response.body.getReader();
  // What is announced as too large need not come first.
  let received = 0;
  const announced = Number(response.headers.get('content-length'));
  let breakOff: () => void;
  const done = () => {
    // A caller's signal may live as long as the program.
    signal.removeEventListener('abort', breakOff);
    onEnd();
  };
  const body = new ReadableStream<Uint8Array>({
    start(stream) {
      // A body that broke before anybody read it keeps its reader waiting, and fetch then overlooks the signal.
      breakOff = () => {
        onEnd();
        stream.error(signal.reason);
      };
      signal.addEventListener('abort', breakOff, { once: true });
    },
    async pull(stream) {
      const endSilence = beginSilence();
      try {
        const { done: ended, value } = await reader.read().finally(endSilence);
        if (ended) {
          done();
          return stream.close();
        }
        received += value.byteLength;
        if (Math.max(received, announced) > maxBytes)
          throw new AnswerTooLarge(`The answer is larger than ${maxBytes} bytes`);
        stream.enqueue(value);
      } catch (error) {
        done();
        // What a broken connection is called here, "terminated", tells a user nothing.
        stream.error(
          error instanceof TypeError ? new NoAnswer('The connection broke off', { cause: error }) : error,
        );
        reader.cancel().catch(() => undefined);
      }
    },
    cancel(reason) {
      done();
      return reader.cancel(reason);
    },
  });
  const watched = new Response(body, { headers: response.headers });
  // Not through the constructor, which refuses the odd statuses that some servers answer, such as 999.
  for (const fact of ['url', 'status', 'statusText', 'ok'] as const) {
    Object.defineProperty(watched, fact, { value: response[fact] });
  }
  return watched;
}

/** Whether a gateway that isn't at home names an address other than its own. */
async function isLedOutside(url: URL, gateway: string | undefined): Promise<boolean> {
  if (!gateway || isSameOrigin(url, gateway)) return false;
  return isPlayed(new URL(gateway)) || !(await mayLeadInside(gateway));
}

function refusePrivate(url: URL): void {
  const host = url.hostname.replace(/^\[|\]$/g, '');
  if (!isPlayed(url) && isIP(host) && isPrivateAddress(host)) throw new AddressRefused();
}

const isPlayed = ({ hostname }: URL) => serviceConfig().hosts[hostname] !== undefined;

const agent = makeAgent(buildConnector({}));
const publicAgent = makeAgent(buildConnector({ lookup: lookupPublic }));
const [anyWay, publicWay] = [agent, publicAgent].map((direct) => new ProxyDispatcher(direct));

function dispatcherFor(url: URL, publicOnly: boolean): Dispatcher {
  if (isPlayed(url)) return publicOnly ? publicAgent : agent;
  return publicOnly ? publicWay! : anyWay!;
}

function makeAgent(connect: buildConnector.connector): Agent {
  const connectPlayed = buildConnector({});
  return new Agent({
    // The limits are ours alone: a running stream may be silent for long.
    headersTimeout: 0,
    bodyTimeout: 0,
    connect(options, callback) {
      const played = serviceConfig().hosts[options.hostname];
      if (!played) {
        return connect(options, (...end) => {
          noteConnection(options.hostname, end[1]?.remoteAddress);
          callback(...end);
        });
      }
      const [hostname = '', port = options.port] = played.split(':');
      connectPlayed({ ...options, hostname, port, servername: options.hostname }, callback);
    },
  });
}
