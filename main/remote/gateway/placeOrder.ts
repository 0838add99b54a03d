import { setTimeout as sleep } from 'node:timers/promises';
import { messageOf } from '../../../common/errors';
import { NoAnswer, RequestTimeout } from '../request';

/** Nobody knows whether a paid order was taken: its answer never came, or makes no sense. */
export class OrderUnanswered extends Error {
  override readonly name = 'OrderUnanswered';
}

const MAX_RETRIES = 3;
/** With these the gateway says that it has not taken the order. */
const REFUSED_FOR_NOW = [429, 503];
/** With these something on the way gave up waiting for the gateway. */
const CUT_OFF = [408, 502, 504, 520, 522, 524];
/** What failed before a connection stood. */
const NEVER_CONNECTED =
  /^(ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ENETUNREACH|ENETDOWN|EHOSTUNREACH|EHOSTDOWN|UND_ERR_CONNECT_TIMEOUT)$/;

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
  for (let retries = 0; ; retries++) {
    const isLast = retries === MAX_RETRIES;
    let response: Response;
    try {
      response = await send();
    } catch (error) {
      if (signal?.aborted) throw error;
      if (mayBeTaken(error)) throw new OrderUnanswered(messageOf(error), { cause: error });
      if (isLast || !(error instanceof NoAnswer && error.cause)) throw error;
      await pause(500 * 2 ** retries, signal);
      continue;
    }
    if (CUT_OFF.includes(response.status)) {
      await response.body?.cancel();
      throw new OrderUnanswered(`HTTP ${response.status}`);
    }
    if (isLast || !REFUSED_FOR_NOW.includes(response.status)) return response;
    await response.body?.cancel();
    await pause(1000 * 2 ** retries, signal);
  }
}

/** Reads what an accepted order says. */
export function readOrderAnswer(response: Response): Promise<unknown> {
  return unlessLost(response.json());
}

/** Reads what an accepted order has made. */
export async function readOrderBytes(response: Response): Promise<Buffer> {
  return Buffer.from(await unlessLost(response.arrayBuffer()));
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
