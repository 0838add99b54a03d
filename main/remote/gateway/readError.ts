import { isPlainObject, textOf, tryParseJson } from '../../../common/json';
import { readRetryAfter, withoutQuotedMedia } from '../../../platform/agents';
import { maskSecrets } from '../../../platform/secrets';
import { GatewayError } from './GatewayError';

const LONGEST_REASON = 500;

/** What a refused answer says, without secrets and pictures: "<fallback> (HTTP <status>): <reason>". */
export async function readError(response: Response, fallback: string): Promise<string> {
  return (await readRefusal(response, fallback)).message;
}

/** The same as an error, with all else that tells what is refused. */
export async function readRefusal(response: Response, fallback: string): Promise<GatewayError> {
  const { status } = response;
  const head = `${fallback} (HTTP ${status})`;
  const body = (await response.text().catch(() => '')).trim();
  const told = withoutQuotedMedia(body);
  console.warn(`[gateway] ${head}:`, maskSecrets(told).slice(0, 1000));
  const answer = tryParseJson(body);
  const message = isPlainObject(answer) ? textOf(answer.message) : undefined;
  const reason = refusalIn(answer) ?? message ?? told;
  const named = { ...namedIn(answer), retryAfterMs: readRetryAfter(response.headers.get('retry-after')) };
  // A page comes from something on the way, and tells a user nothing.
  if (!reason || reason.startsWith('<')) return new GatewayError(head, status, named);
  return new GatewayError(`${head}: ${quoteReason(reason)}`, status, named);
}

/** A gateway's reason as it is stored and shown: without secrets and pictures, and no longer than anybody reads. */
export function quoteReason(words: string): string {
  return maskSecrets(withoutQuotedMedia(words)).slice(0, LONGEST_REASON);
}

/** The gateway's own words where an answer tells of an error. */
export function refusalIn(answer: unknown): string | undefined {
  const error = isPlainObject(answer) ? answer.error : undefined;
  const words = textOf(error) ?? (isPlainObject(error) ? textOf(error.message) : undefined);
  return words && withoutQuotedMedia(words);
}

const ALL_WELL = /^(0+|2\d\d|ok|success|succeeded|succeed)$/i;

/**
 * The same for an answer that was to hold what was ordered. Many services refuse with status 200, and number or name the
 * fault in a record of their own.
 */
export function refusalInstead(answer: unknown): string | undefined {
  const error = refusalIn(answer);
  if (error || !isPlainObject(answer)) return error;
  const { code, success, message, msg, base_resp: base } = answer;
  const [isRefused, words] = isPlainObject(base)
    ? [isFault(base.status_code), textOf(base.status_msg)]
    : [success === false || isFault(code), textOf(message) ?? textOf(msg)];
  return isRefused && words && !ALL_WELL.test(words.trim()) ? withoutQuotedMedia(words) : undefined;
}

const isFault = (code: unknown) => (code ?? '') !== '' && !ALL_WELL.test(String(code));

function namedIn(answer: unknown): GatewayError['named'] {
  if (!isPlainObject(answer)) return {};
  const { param, code } = isPlainObject(answer.error) ? answer.error : answer;
  return { param: textOf(param), code: textOf(code) };
}
