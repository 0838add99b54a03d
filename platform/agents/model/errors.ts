import { maskSecrets } from '../spans/redact';

const LONGEST_MESSAGE = 1000;

/** A gateway's refusal, told with its status: callers recognise passing faults by words such as "429" and "rate limit". */
export class GatewayError extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.name = 'GatewayError';
    this.status = status;
  }
}

export async function gatewayError(response: Response, apiKey: string): Promise<GatewayError> {
  const body = await response.text().catch(() => '');
  const message = readMessage(body) ?? response.statusText;
  const text = `Model gateway answered HTTP ${response.status}${message ? `: ${message}` : ''}`;
  return new GatewayError(response.status, maskSecrets(text, [apiKey]));
}

/** The message in a gateway's error record, whatever its shape; a page of HTML tells the user nothing. */
export function readMessage(body: string): string | undefined {
  let text = body;
  try {
    text = findMessage(JSON.parse(body)) ?? (body.length > 2 ? body : '');
  } catch {
    if (/^\s*</.test(body)) return undefined;
  }
  text = text.trim();
  return text === '' ? undefined : text.slice(0, LONGEST_MESSAGE);
}

export function findMessage(value: unknown): string | undefined {
  if (typeof value === 'string') return value;
  if (typeof value !== 'object' || value === null) return undefined;
  const { error, message, msg, detail } = value as Record<string, unknown>;
  return findMessage(error) ?? findMessage(message) ?? findMessage(msg) ?? findMessage(detail);
}

/** The gateway could not be reached, or the connection to it broke. */
export class NetworkError extends Error {
  /** A fault of the line, not of the address or the key: worth another try. */
  readonly passing: boolean;

  constructor(message: string, options: { passing: boolean; cause?: unknown }) {
    super(`Network error while calling the model gateway: ${message}`, { cause: options.cause });
    this.passing = options.passing;
  }
}

/** Codes of the system and of `fetch` for a line that is down, busy or cut. */
const LINE_FAULT =
  /^(UND_ERR_\w+|ECONN\w+|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|EPIPE|EHOSTUNREACH|EHOSTDOWN|ENETUNREACH|ENETDOWN|ENETRESET|EADDRNOTAVAIL)$/;

/** `fetch` only says "fetch failed"; the reason is the code of one of its causes. */
export function networkError(error: unknown, apiKey: string): NetworkError {
  const reasons: string[] = [];
  let passing = false;
  for (let cause: unknown = error; cause instanceof Error; cause = cause.cause) {
    const code = (cause as { code?: unknown }).code;
    passing ||= typeof code === 'string' && LINE_FAULT.test(code);
    const reason = [typeof code === 'string' && !cause.message.includes(code) ? code : '', cause.message];
    reasons.push(reason.filter(Boolean).join(' '));
  }
  const text = reasons.length > 0 ? reasons.reverse().join(', ') : String(error);
  return new NetworkError(maskSecrets(text, [apiKey]), { passing, cause: error });
}
