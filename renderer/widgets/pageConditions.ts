/*
 * Lets components follow two conditions of the browser, reduced motion and a hidden document. Each
 * hook pairs a subscribe function with a reading of the live value, which React takes again when
 * the listener is called.
 */
import { useSyncExternalStore } from 'react';

/**
 * Undefined where `matchMedia` does not exist; the hook then answers false and subscribes to
 * nothing.
 */
const stillMotion = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)');

/** Whether the system asks for less motion on screen. */
export function usePrefersReducedMotion(): boolean {
  return useSyncExternalStore(onMotionChange, () => stillMotion?.matches ?? false);
}

function onMotionChange(listener: () => void): () => void {
  stillMotion?.addEventListener('change', listener);
  return () => stillMotion?.removeEventListener('change', listener);
}

export function useDocumentHidden(): boolean {
  return useSyncExternalStore(onVisibilityChange, () => document.hidden);
}

function onVisibilityChange(listener: () => void): () => void {
  document.addEventListener('visibilitychange', listener);
  return () => document.removeEventListener('visibilitychange', listener);
}
