import type { IpcResult } from '../../bridge';
import { messageOf } from '../../common/errors';
import { dataOf } from './dataOf';

/** By store and fact: an earlier request may answer later, and for another account. */
const latest = new WeakMap<object, Map<PropertyKey, Promise<unknown>>>();

/**
 * Takes what a request brings into a store, in which two facts tell of its progress. Of several that overlap the
 * last one counts.
 */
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
  const ofStore = latest.get(set) ?? new Map();
  latest.set(set, ofStore.set(progress.loading, request));
  const finish = (facts: Partial<Facts>) => {
    if (ofStore.get(progress.loading) === request) set(facts);
  };
  set(tell(true, null));
  try {
    const facts = take(dataOf(await request, fallback));
    finish({ ...facts, ...tell(false, null) });
  } catch (failure) {
    finish(tell(false, messageOf(failure, fallback)));
  }
}
