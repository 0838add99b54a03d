/** The gateway refused a request, or failed at it. */
export class GatewayError extends Error {
  override readonly name = 'GatewayError';
  constructor(
    message: string,
    readonly status?: number,
    /** What the service names besides its words: the field that it refuses, and its code for the fault. */
    readonly named: { param?: string; code?: string } = {},
  ) {
    super(message);
  }
}

/**
 * Whether the gateway has looked at an order and refuses it for something that the words mean: then nothing is paid, and
 * it may go out once more without that.
 */
export function isRefusedFor(
  error: unknown,
  words: RegExp,
  statuses: readonly number[] = [400, 422],
): error is GatewayError {
  if (!(error instanceof GatewayError) || !statuses.includes(error.status ?? 0)) return false;
  return words.test(error.message) || words.test(error.named.param ?? '');
}
