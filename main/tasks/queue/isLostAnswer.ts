import { NoAnswer, NonsenseAnswer } from '../../remote';

/** An answer of a remote service that says nothing about the job: an error page, or a refusal for now. */
export class LostAnswer extends Error {
  override readonly name = 'LostAnswer';
}

/**
 * The service can be asked again only after somebody has done something, such as signed in. `code` tells what, in the
 * words of `explainFailure`.
 */
export class ServiceLocked extends LostAnswer {
  constructor(
    message: string,
    readonly code: string,
  ) {
    super(message);
  }
}

/**
 * Whether a failure only means that the service could not be heard: no connection, a time-out, a 5xx, or text
 * that is not JSON. The job itself may well go on.
 */
export function isLostAnswer(error: unknown): boolean {
  if ([NoAnswer, NonsenseAnswer, LostAnswer].some((lost) => error instanceof lost)) return true;
  const { name, status } = (error ?? {}) as { name?: unknown; status?: unknown };
  return name === 'TimeoutError' || (typeof status === 'number' && isPassingStatus(status));
}

/** Whether an HTTP status means that the service cannot answer now, whatever was asked. */
export function isPassingStatus(status: number): boolean {
  return status >= 500 || status === 429 || status === 408;
}
