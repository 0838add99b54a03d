import { setTimeout as sleep } from 'node:timers/promises';
import { messageOf } from '../../../common/errors';
import { tryParseJson } from '../../../common/json';
import { NoAnswer, RequestTimeout } from '../request';
import { GatewayError } from './GatewayError';
import { quoteReason, readError, refusalIn, refusalInstead } from './readError';

/** Nobody knows whether a paid order was taken: its answer never came, or makes no sense. */
export class OrderUnanswered extends Error {
  override readonly name = 'OrderUnanswered';
}

/** Cancelled while it waited to go out again: the service had refused it, and nothing is paid. */
export class NotOrdered extends Error {
  override readonly name = 'AbortError';
}

/** The answer is held in memory, at most with a large picture in it. In bytes. */
export const LARGEST_ORDER_ANSWER = 256 * 1024 * 1024;

const MAX_RETRIES = 3;
/** What failed before a connection stood. */
const NEVER_CONNECTED =
  /^(ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ENETUNREACH|ENETDOWN|EHOSTUNREACH|EHOSTDOWN|UND_ERR_CONNECT_TIMEOUT|PROXY_\w+)$/;

type Pause = (ms: number, signal?: AbortSignal) => Promise<unknown>;

/**
 * Sends an order that costs money. It goes out again only when it surely was not taken: the gateway refused it for
 * now, or no connection came about. Answers the response of any other status; a lost one fails with `OrderUnanswered`.
 */
export async function placeOrder(
  send: () => Promise<Response>,
  signal?: AbortSignal,
  pause: Pause = (ms) => sleep(ms, undefined, { signal }),
): Promise<Response> {
  const rest = (ms: number) =>
    pause(ms, signal).catch((cause) => {
      throw new NotOrdered('Aborted', { cause });
    });
  for (let retries = 0; ; retries++) {
    const isLast = retries === MAX_RETRIES;
    let response: Response;
    try {
      response = await send();
    } catch (error) {
      if (signal?.aborted) throw error;
      if (mayBeTaken(error)) throw new OrderUnanswered(messageOf(error), { cause: error });
      if (isLast || !(error instanceof NoAnswer && error.cause)) throw error;
      await rest(500 * 2 ** retries);
      continue;
    }
    const fate = await fateOf(response);
    if (fate === 'lost') throw new OrderUnanswered(await readError(response, 'The order was cut off'));
    if (isLast || fate === 'dealt with') return response;
    await response.body?.cancel();
    await rest(1000 * 2 ** retries);
  }
}

/** Whether an order is refused for now, dealt with, or lost: broken off on the way, after it had left. */
async function fateOf(response: Response): Promise<'refused for now' | 'dealt with' | 'lost'> {
  const { status } = response;
  if (status === 429) return 'refused for now';
  if (status < 500 && status !== 408) return 'dealt with';
  // A page comes from something on the way. Some gateways refuse with these, and say why.
  if (![500, 503].includes(status) || !(await givesReason(response))) return 'lost';
  return status === 503 ? 'refused for now' : 'dealt with';
}

async function givesReason(response: Response): Promise<boolean> {
  const text = await response
    .clone()
    .text()
    .catch(() => '');
  return refusalIn(tryParseJson(text)) !== undefined;
}

/** Reads what an accepted order says. */
export function readOrderAnswer(response: Response): Promise<unknown> {
  return unlessLost(response.json());
}

/** Reads what an accepted order has made. */
export async function readOrderBytes(response: Response): Promise<Buffer> {
  return Buffer.from(await unlessLost(response.arrayBuffer()));
}

/** For an accepted order whose answer holds nothing that was ordered, unless the gateway says there why it refuses. */
export function emptyAnswer(answer: unknown, message: string): Error {
  const refusal = refusalInstead(answer);
  return refusal
    ? new GatewayError(`${message} (HTTP 200): ${quoteReason(refusal)}`)
    : new OrderUnanswered(message);
}

async function unlessLost<Answer>(answer: Promise<Answer>): Promise<Answer> {
  try {
    return await answer;
  } catch (error) {
    throw new OrderUnanswered(messageOf(error), { cause: error });
  }
}

function mayBeTaken(error: unknown): boolean {
  if (error instanceof RequestTimeout) return true;
  // Without a cause there was nothing to connect to: the address itself is bad.
  if (!(error instanceof NoAnswer) || !error.cause) return false;
  for (let cause: unknown = error.cause; cause instanceof Error; cause = cause.cause) {
    const { code } = cause as NodeJS.ErrnoException;
    if (code) return !NEVER_CONNECTED.test(code) && !/CERT|TLS|SSL/.test(code);
  }
  return true;
}
