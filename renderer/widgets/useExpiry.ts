import { useEffect, useRef } from 'react';

/** Ends a state that has stood for so long: a word of success goes by itself. What is false or empty has no end. */
export function useExpiry(state: unknown, ms: number, end: () => void): void {
  const latest = useRef(end);
  latest.current = end;
  useEffect(() => {
    if (!state) return;
    const timer = setTimeout(() => latest.current(), ms);
    return () => clearTimeout(timer);
  }, [state, ms]);
}
