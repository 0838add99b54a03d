import type { Answer, RecordedRequest } from '../kit';

/** What a gateway may have less than others. A field that is absent limits nothing. */
export interface GatewayLimits {
  /** How its paths begin, in place of "/v1". */
  version?: string;
  /** The only models that it has. */
  models?: readonly string[];
  /** The only voices that speak there. */
  voices?: readonly string[];
  /** The only sizes of pictures. */
  sizes?: readonly string[];
  /** The only lengths of films. */
  seconds?: readonly number[];
  /** It takes no more media orders than these within a time. */
  pace?: { orders: number; ms: number };
  /** No pictures are made from others: there is no address for it. */
  hasNoEdits?: boolean;
}

const refuse = (status: number, message: string, named: object = {}): Answer => ({
  status,
  json: { error: { message, type: 'invalid_request_error', ...named } },
});

/** As services word it that name the field beside the message. */
function refuseValue(param: string, value: unknown, known: readonly unknown[]): Answer {
  const values = known.map((one) => `'${one}'`).join(', ');
  return refuse(400, `Invalid value: '${value}'. Supported values are: ${values}.`, { param });
}

/** Lets a gateway refuse what comes too fast, and remember what it has taken. */
export class Pace {
  private taken: number[] = [];

  refuse({ pace }: GatewayLimits, path: string, { method }: RecordedRequest): Answer | undefined {
    if (!pace || method !== 'POST' || path.startsWith('/v1/chat/')) return undefined;
    const now = performance.now();
    this.taken = this.taken.filter((time) => now - time < pace.ms);
    if (this.taken.length >= pace.orders) return refuse(429, 'Rate limit reached, try again later');
    this.taken.push(now);
    return undefined;
  }
}

/** The refusal of an order that is beyond the limits; nothing where the gateway takes it. `path` begins with "/v1". */
export function refuseBeyond(
  limits: GatewayLimits,
  path: string,
  request: RecordedRequest,
): Answer | undefined {
  if (request.method !== 'POST') return undefined;
  if (limits.hasNoEdits && path === '/v1/images/edits') return refuse(404, 'Not Found');
  const order = (request.json ?? Object.fromEntries(request.form ?? [])) as Record<string, unknown>;
  const { models } = limits;
  if (models && !models.includes(String(order.model))) {
    return refuse(404, `The model '${order.model}' does not exist`, { code: 'model_not_found' });
  }
  const fields: [start: string, param: string, value: unknown, known: readonly unknown[] | undefined][] = [
    ['/v1/audio/speech', 'voice', order.voice, limits.voices],
    ['/v1/images/', 'size', order.size, limits.sizes],
    ['/v1/video/', 'seconds', order.duration, limits.seconds],
  ];
  const beyond = fields.find(
    ([start, , value, known]) => path.startsWith(start) && known && !known.includes(value),
  );
  return beyond && refuseValue(beyond[1], beyond[2], beyond[3]!);
}
