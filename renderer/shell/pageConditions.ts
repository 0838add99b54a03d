/*
 * Hooks that follow conditions of the page through `useSyncExternalStore`: events trigger a new
 * look, and the value is read from the browser itself. Where `matchMedia` does not exist, a query
 * counts as not matched.
 */
import { useCallback, useSyncExternalStore } from 'react';

/** Whether the system asks for less motion on screen. */
export function usePrefersReducedMotion(): boolean {
  return useMediaQuery('(prefers-reduced-motion: reduce)');
}

function useMediaQuery(query: string): boolean {
  // Kept between renders, since React subscribes again whenever it gets a new function.
  const subscribe = useCallback(
    (listener: () => void) => {
      const list = globalThis.matchMedia?.(query);
      list?.addEventListener('change', listener);
      return () => list?.removeEventListener('change', listener);
    },
    [query],
  );
  return useSyncExternalStore(subscribe, () => globalThis.matchMedia?.(query).matches ?? false);
}

export function useDocumentHidden(): boolean {
  return useSyncExternalStore(
    (listener) => {
      document.addEventListener('visibilitychange', listener);
      return () => document.removeEventListener('visibilitychange', listener);
    },
    () => document.hidden,
  );
}
