import { messageOf } from '../../../common/errors';

/** A hosted function answered with a failure. */
export class FunctionHttpError extends Error {
  override readonly name = 'FunctionHttpError';
  constructor(
    readonly status: number,
    readonly body: string,
  ) {
    super('The hosted function answered with a failure');
  }

  /** What the function says about it; nothing when its answer is no JSON. */
  get reason(): string | undefined {
    try {
      const answer = JSON.parse(this.body);
      return answer?.error ?? JSON.stringify(answer);
    } catch {
      return undefined;
    }
  }
}

/** The backend could not hand the call on to the function. */
export class FunctionRelayError extends Error {
  override readonly name = 'FunctionRelayError';
  constructor(readonly body: string) {
    super('The hosted function could not be reached');
  }
}

/** One line for a failed call of a hosted function. */
export function formatEdgeFunctionError(error: unknown): string {
  if (error instanceof FunctionRelayError) return `Relay error: ${error.body}`;
  if (error instanceof FunctionHttpError) return `HTTP ${error.status}: ${error.reason ?? error.body}`;
  return messageOf(error);
}
