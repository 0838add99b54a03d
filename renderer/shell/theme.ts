/*
 * Turns the theme setting into light or dark, asking the system only for `system`, and writes the
 * result to the root element for the stylesheets and the browser's own controls.
 */
import type { Theme } from '../../common/settings';

/**
 * Undefined where `matchMedia` does not exist; `resolveThemeMode` then falls back to dark.
 */
const darkScheme = () => globalThis.matchMedia?.('(prefers-color-scheme: dark)');

export function resolveThemeMode(theme: Theme): 'light' | 'dark' {
  if (theme !== 'system') return theme;
  return (darkScheme()?.matches ?? true) ? 'dark' : 'light';
}

export function applyThemeMode(theme: Theme): 'light' | 'dark' {
  const mode = resolveThemeMode(theme);
  document.documentElement.dataset.theme = mode;
  document.documentElement.style.colorScheme = mode;
  return mode;
}

/** Calls back whenever the system changes between light and dark; returns the way to stop. */
export function onSystemThemeChange(listener: () => void): () => void {
  const scheme = darkScheme();
  scheme?.addEventListener('change', listener);
  return () => scheme?.removeEventListener('change', listener);
}
