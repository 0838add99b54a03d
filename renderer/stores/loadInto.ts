import type { IpcResult } from '../../bridge';
import { messageOf } from '../../common/errors';
import { dataOf } from './dataOf';

/** Takes what a request brings into a store, in which two facts tell of its progress. */
export async function loadInto<Facts, Data>(
  set: (facts: Partial<Facts>) => void,
  progress: {
    loading: keyof Facts;
    /** Why it has failed, else null. */
    error: keyof Facts;
  },
  request: Promise<IpcResult<Data>>,
  fallback: string,
  take: (data: NonNullable<Data>) => Partial<Facts>,
): Promise<void> {
  const tell = (isLoading: boolean, error: string | null) =>
    ({ [progress.loading]: isLoading, [progress.error]: error }) as Partial<Facts>;
  set(tell(true, null));
  try {
    const facts = take(dataOf(await request, fallback));
    set({ ...facts, ...tell(false, null) });
  } catch (failure) {
    set(tell(false, messageOf(failure, fallback)));
  }
}
