import { saysModelIsUnknown } from '../../../common/settings';

/** The gateway refused a request, or failed at it. */
export class GatewayError extends Error {
  override readonly name = 'GatewayError';
  constructor(
    message: string,
    readonly status?: number,
    /**
     * What the service names besides its words: the field that it refuses, its code for the fault, and how long it wants
     * to be left alone.
     */
    readonly named: { param?: string; code?: string; retryAfterMs?: number } = {},
  ) {
    super(message);
  }
}

/**
 * Whether the gateway has looked at an order and refuses it for something that the words mean: then nothing is paid, and
 * it may go out once more without that. A model that it does not know it refuses for nothing else, whatever its name says.
 */
export function isRefusedFor(
  error: unknown,
  words: RegExp,
  statuses: readonly number[] = [400, 422],
): error is GatewayError {
  if (!(error instanceof GatewayError) || !statuses.includes(error.status ?? 0)) return false;
  if (saysModelIsUnknown(`${error.message} ${error.named.code ?? ''}`)) return false;
  return words.test(error.message) || words.test(error.named.param ?? '');
}
