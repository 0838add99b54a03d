import { useEffect, useState } from 'react';

export type Loaded<Value> =
  { state: 'loading' } | { state: 'failed'; error: unknown } | { state: 'ready'; value: Value };

/**
 * What a request brings while a component shows it. It is sent once for each `key`, and once more for each `round`:
 * what there was stays until the new answer comes.
 */
export function useLoaded<Value>(
  key: unknown,
  load: (signal: AbortSignal) => Promise<Value>,
  round?: unknown,
): Loaded<Value> {
  const [settled, setSettled] = useState<{ key: unknown; loaded: Loaded<Value> }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says what is loaded
  useEffect(() => {
    const gone = new AbortController();
    const settle = (loaded: Loaded<Value>) => gone.signal.aborted || setSettled({ key, loaded });
    load(gone.signal).then(
      (value) => settle({ state: 'ready', value }),
      (error) => settle({ state: 'failed', error }),
    );
    return () => gone.abort();
  }, [key, round]);
  // What the key before has brought is never shown under the new one, not even for a moment.
  return settled && Object.is(settled.key, key) ? settled.loaded : { state: 'loading' };
}
