import { hideSecrets } from '../../secrets';
import { withoutQuotedMedia } from '../withoutMedia';
import { isPassing, verdictOn } from './isPassing';

const LONGEST_MESSAGE = 1000;

interface Fault {
  /** The same request may succeed in a while. */
  passing: boolean;
  /** HTTP status, where there is one. */
  status?: number;
  /** How long the gateway wants to be left alone. */
  retryAfterMs?: number;
  /** All that the gateway says of it, codes included. */
  words?: string;
  cause?: unknown;
}

/** Why a model step failed. Callers recognise passing faults by words such as "429" and "rate limit". */
export class GatewayError extends Error {
  readonly passing: boolean;
  readonly status: number | undefined;
  readonly retryAfterMs: number | undefined;
  readonly words: string;

  constructor(message: string, { passing, status, retryAfterMs, words = '', cause }: Fault) {
    super(message, { cause });
    this.name = 'GatewayError';
    this.passing = passing;
    this.status = status;
    this.retryAfterMs = retryAfterMs;
    this.words = words;
  }
}

/** An answer with the status of an error. */
export function refusal({ status, statusText, headers }: Response, body: string): GatewayError {
  const record = readRecord(body);
  const said = (findMessage(record) ?? asText(record)).trim() || statusText || '';
  const message = quote(said).slice(0, LONGEST_MESSAGE);
  const words = wordsOf(record);
  const text = `Model gateway answered HTTP ${status}${verdictOn(status, words)}`;
  return new GatewayError(message ? `${text}: ${message}` : text, {
    status,
    words,
    passing: isPassing(status, words),
    retryAfterMs: readRetryAfter(headers.get('retry-after')),
  });
}

/** An error that a gateway tells in a record of its own, under status 200 or in the middle of the answer. */
export function recordedError(record: object): GatewayError {
  const status = findStatus(record);
  const message = quote(findMessage(record) ?? 'unknown error').slice(0, LONGEST_MESSAGE);
  const words = wordsOf(record);
  const code = status ? ` (${status})${verdictOn(status, words)}` : '';
  const text = `Model gateway reported an error${code}: ${message}`;
  return new GatewayError(text, { status, words, passing: isPassing(status, words) });
}

/** What is neither a chat completion nor the record of an error. */
export function unreadable(data: string): GatewayError {
  const said = quote(data).slice(0, 200);
  // A record that cannot be read was cut on its way.
  const passing = data.trimStart().startsWith('{') || isPassing(undefined, data);
  return new GatewayError(`Model gateway sent an unreadable answer: ${said}`, { passing });
}

/** A gateway may give back the request, with the key and the pictures in it. */
const quote = (said: string) => hideSecrets(withoutQuotedMedia(said));

/** A page of HTML tells the user nothing. */
function readRecord(body: string): unknown {
  try {
    return JSON.parse(body);
  } catch {
    return /^\s*</.test(body) ? undefined : body;
  }
}

function asText(record: unknown): string {
  const text = JSON.stringify(record) ?? '';
  return text.length > 2 ? text : '';
}

/** The message in a gateway's error record, whatever its shape. */
export function findMessage(value: unknown): string | undefined {
  if (typeof value === 'string') return value;
  if (typeof value !== 'object' || value === null) return undefined;
  const { error, message, msg, detail } = value as Record<string, unknown>;
  return findMessage(error) ?? findMessage(message) ?? findMessage(msg) ?? findMessage(detail);
}

/** Services number their errors in ways of their own, too. */
function findStatus(record: object): number | undefined {
  const { error, code, status } = record as Record<string, unknown>;
  const found = [code, status].map(Number).find((number) => number >= 400 && number < 600);
  return found ?? (typeof error === 'object' && error !== null ? findStatus(error) : undefined);
}

/** All that says what kind of error it is. */
function wordsOf(value: unknown): string {
  if (typeof value !== 'object' || value === null) return String(value ?? '');
  const { error, type, code, status, message, msg, detail } = value as Record<string, unknown>;
  return [error, type, code, status, message, msg, detail].map(wordsOf).join(' ');
}

/** The wish of a `Retry-After` header in milliseconds: it names seconds or a time. */
export function readRetryAfter(value: string | null): number | undefined {
  if (!value) return undefined;
  const seconds = Number(value);
  const ms = Number.isNaN(seconds) ? Date.parse(value) - Date.now() : seconds * 1000;
  return Number.isNaN(ms) ? undefined : Math.max(0, ms);
}

/** Codes of the system and of `fetch` for a line that is down, busy or cut. */
const LINE_FAULT =
  /^(UND_ERR_\w+|PROXY_FAILED|ECONN\w+|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|EPIPE|EHOSTUNREACH|EHOSTDOWN|ENETUNREACH|ENETDOWN|ENETRESET|EADDRNOTAVAIL)$/;

/** `fetch` only says "fetch failed"; the reason is the code of one of its causes. */
export function networkError(error: unknown): GatewayError {
  const reasons: string[] = [];
  let passing = false;
  for (let cause: unknown = error; cause instanceof Error; cause = cause.cause) {
    const code = (cause as { code?: unknown }).code;
    passing ||= typeof code === 'string' && LINE_FAULT.test(code);
    const reason = [typeof code === 'string' && !cause.message.includes(code) ? code : '', cause.message];
    reasons.push(reason.filter(Boolean).join(' '));
  }
  const text = reasons.length > 0 ? reasons.reverse().join(', ') : String(error);
  return lineFault(hideSecrets(text), passing, error);
}

/** The gateway could not be reached, or the connection to it broke. */
export function lineFault(reason: string, passing = true, cause?: unknown): GatewayError {
  return new GatewayError(`Network error while calling the model gateway: ${reason}`, { passing, cause });
}
