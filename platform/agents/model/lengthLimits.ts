import type { ModelEndpoint } from '../types/models';
import { GatewayError } from './errors';

/** The greatest length of a request, as the service of a model has told it. */
interface LengthLimit {
  /** In its own tokens. */
  tokens: number;
  /** How many of them it finds in one that is estimated here. */
  ratio: number;
}

/** Nothing tells beforehand how much a model takes: what its service has refused, until the program ends. */
const limits = new Map<string, LengthLimit>();

const keyOf = ({ url, id }: ModelEndpoint) => `${url} ${id}`;

const TOO_LONG =
  /context.{0,9}(?:length|window|size|limit)|(?:prompt|input|request|messages?)\b.{0,40}(?:too long|too many tokens|exceed)|input.{0,9}length|reduce the length|too many (?:input )?tokens|上下文.{0,9}(?:长度|超)|(?:输入|请求|内容)[^。]{0,12}(?:过长|太长|超长|超出|超过)/i;
const OTHER_LIMIT = /per (?:second|minute|day)|quota|balance|额度|余额/i;
const STATED_LIMIT = /(?:max\w*|limit\w*|at most|up to|最大|上限|最多)\D{0,60}(\d[\d,]{3,})/i;

/** Whether a service has refused a request for its length. What passes by itself, such as a limit by the minute, is none. */
export function isTooLong(error: unknown): error is GatewayError {
  if (!(error instanceof GatewayError) || error.passing) return false;
  const { status = 400, message } = error;
  if (OTHER_LIMIT.test(message)) return false;
  return status === 413 || ([400, 422].includes(status) && TOO_LONG.test(message));
}

/** Remembers the limit that a refusal tells of. `estimated` are the tokens of the request as they are counted here. */
export function noteTooLong(endpoint: ModelEndpoint, { message }: GatewayError, estimated: number): void {
  // Gateways also number their requests.
  const numbers = [...message.matchAll(/\d[\d,]{3,}/g)]
    .map(([digits]) => toNumber(digits))
    .filter((number) => number < estimated * 4)
    .sort((one, other) => other - one);
  const stated = toNumber(STATED_LIMIT.exec(message)?.[1] ?? '') || numbers[1] || numbers[0];
  // One that names no numbers has refused at least this much.
  const tokens = stated ?? estimated * 0.75;
  const found = numbers.find((number) => number > tokens) ?? Math.max(tokens * 1.1, estimated);
  limits.set(keyOf(endpoint), { tokens, ratio: found / estimated });
}

/** How many tokens, as they are counted here, a request may have beside its answer; nothing while no limit is known. */
export function longestRequest(endpoint: ModelEndpoint): number | undefined {
  const limit = limits.get(keyOf(endpoint));
  return limit && (limit.tokens * SHARE_OF_REQUEST) / limit.ratio;
}

const SHARE_OF_REQUEST = 7 / 8;

const toNumber = (digits: string) => Number(digits.replaceAll(',', ''));
