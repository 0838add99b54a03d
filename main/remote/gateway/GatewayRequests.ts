import { setTimeout as sleep } from 'node:timers/promises';
import { messageOf } from '../../../common/errors';
import { maskSecrets } from '../../../platform/secrets';
import { NoAnswer, type RequestOptions, request } from '../request';
import { GatewayError } from './GatewayError';
import { gatewayUrl } from './gatewayRoot';
import { LARGEST_ORDER_ANSWER, placeOrder } from './placeOrder';
import { readRefusal } from './readError';

export interface GatewayCall extends RequestOptions {
  /** What the request is called in "<label> failed: <reason>". */
  label: string;
  /** What the reason begins with: "<fallback> (HTTP <status>): <what the gateway said>". */
  fallback: string;
  /** Sees the reason before anything is tried again; throws to end the request with words of its own. */
  onRefusal?: (reason: string) => void;
  /** Hand back a refusal too instead of throwing. */
  anyStatus?: boolean;
  /** It costs money: it is sent again only when it surely was not taken. */
  isOrder?: boolean;
}

const MAX_CONCURRENT_GATEWAY_REQUESTS = 3;
const MAX_RETRIES = 3;
/** A long speech takes many minutes. Some services send its headers at once, others with all the rest. */
export const LONGEST_SILENCE_MS = 10 * 60_000;

/**
 * Requests to one gateway with one key: at most three at once, tried again when the gateway is busy or
 * out of reach. A request holds its place until its headers arrive, so a long stream keeps nobody waiting.
 */
export class GatewayRequests {
  private activeRequests = 0;
  private pendingRequests: (() => void)[] = [];

  constructor(
    readonly root: string,
    private readonly apiKey: string,
    private readonly pause = (ms: number, signal?: AbortSignal): Promise<unknown> =>
      sleep(ms, undefined, { signal }),
  ) {}

  /** `path` is that of the gateway ("/v1/models", see `gatewayUrl`), or a whole address, which then gets no key. */
  send(path: string, call: GatewayCall): Promise<Response> {
    const work = call.isOrder
      ? async () => this.judge(await placeOrder(() => this.open(path, call), call.signal, this.pause), call)
      : () => this.withRetry(() => this.attempt(path, call), call);
    return this.withRateLimit(work, call.signal);
  }

  post(path: string, body: object, call: GatewayCall): Promise<Response> {
    const headers = { 'Content-Type': 'application/json' };
    return this.send(path, { method: 'POST', headers, body: JSON.stringify(body), ...call });
  }

  /** One try, without a place in the queue. */
  async attempt(path: string, call: GatewayCall): Promise<Response> {
    return this.judge(await this.open(path, call), call);
  }

  private open(path: string, call: GatewayCall): Promise<Response> {
    const isOwn = path.startsWith('/');
    return request(isOwn ? gatewayUrl(this.root, path) : path, {
      silentFor: (call.headersWithin ?? call.within) === undefined ? LONGEST_SILENCE_MS : undefined,
      maxBytes: isOwn ? LARGEST_ORDER_ANSWER : undefined,
      ledBy: this.root,
      ...call,
      auth: isOwn ? { value: `Bearer ${this.apiKey}`, origin: this.root } : undefined,
    });
  }

  private async judge(response: Response, call: GatewayCall): Promise<Response> {
    if (response.ok || call.anyStatus) return response;
    const refusal = await readRefusal(response, call.fallback);
    call.onRefusal?.(refusal.message);
    throw refusal;
  }

  private async withRateLimit<Answer>(work: () => Promise<Answer>, signal?: AbortSignal): Promise<Answer> {
    await this.takePlace(signal);
    try {
      return await work();
    } finally {
      const next = this.pendingRequests.shift();
      if (next) next();
      else this.activeRequests--;
    }
  }

  private async takePlace(signal?: AbortSignal): Promise<void> {
    signal?.throwIfAborted();
    if (this.activeRequests < MAX_CONCURRENT_GATEWAY_REQUESTS) {
      this.activeRequests++;
      return;
    }
    // The next request to finish hands its place over.
    await new Promise<void>((free, giveUp) => {
      const leave = () => {
        this.pendingRequests = this.pendingRequests.filter((other) => other !== enter);
        giveUp(signal?.reason);
      };
      const enter = () => {
        signal?.removeEventListener('abort', leave);
        free();
      };
      this.pendingRequests.push(enter);
      signal?.addEventListener('abort', leave);
    });
  }

  private async withRetry(attempt: () => Promise<Response>, call: GatewayCall): Promise<Response> {
    for (let retries = 0; ; retries++) {
      try {
        return await attempt();
      } catch (error) {
        if (call.signal?.aborted) throw error;
        const plan = retryPlan(error, retries);
        if (!plan) throw error;
        const reason = maskSecrets(messageOf(error));
        const { status, named } = error instanceof GatewayError ? error : {};
        if (plan.limit === 0) throw new GatewayError(`${call.label} failed: ${reason}`, status, named);
        if (retries >= plan.limit) {
          throw new GatewayError(
            `${call.label} failed after ${plan.limit} retries: ${reason}`,
            status,
            named,
          );
        }
        await this.pause(plan.pause, call.signal);
      }
    }
  }
}

/** How often to retry after such a failure, and after what pause; undefined for a failure that is not the gateway's. */
function retryPlan(error: unknown, retries: number): { limit: number; pause: number } | undefined {
  if (error instanceof NoAnswer) return { limit: MAX_RETRIES, pause: 500 * 2 ** retries };
  if (!(error instanceof GatewayError) || error.status === undefined) return undefined;
  if (error.status === 429) return { limit: MAX_RETRIES, pause: 1000 * 2 ** retries };
  return { limit: error.status >= 500 ? 2 : 0, pause: 500 * 2 ** retries };
}
