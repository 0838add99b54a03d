import { useEffect, useState } from 'react';

export type Loaded<Value> =
  { state: 'loading' } | { state: 'failed'; error: unknown } | { state: 'ready'; value: Value };

/** What a request brings while a component shows it. It is sent once for each `key`. */
export function useLoaded<Value>(key: unknown, load: (signal: AbortSignal) => Promise<Value>): Loaded<Value> {
  const [loaded, setLoaded] = useState<Loaded<Value>>({ state: 'loading' });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says what is loaded
  useEffect(() => {
    const gone = new AbortController();
    const settle = (next: Loaded<Value>) => gone.signal.aborted || setLoaded(next);
    setLoaded({ state: 'loading' });
    load(gone.signal).then(
      (value) => settle({ state: 'ready', value }),
      (error) => settle({ state: 'failed', error }),
    );
    return () => gone.abort();
  }, [key]);
  return loaded;
}
