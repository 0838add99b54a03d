import { explainFailure } from '../../requests';
import { failureText } from '../failureText';

/** Reads one post of several: a failure names its link, so that the user can take it out. */
export async function readLinked<Result>(
  link: string,
  signal: AbortSignal | undefined,
  read: () => Promise<Result>,
): Promise<Result> {
  try {
    return await read();
  } catch (error) {
    if (signal?.aborted) throw error;
    throw new Error(failureText('link', { link, reason: explainFailure(error) }));
  }
}
