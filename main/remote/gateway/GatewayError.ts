/** The gateway refused a request, or failed at it. */
export class GatewayError extends Error {
  override readonly name = 'GatewayError';
  constructor(
    message: string,
    readonly status?: number,
  ) {
    super(message);
  }
}
