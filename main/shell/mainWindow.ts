import { createWindow, type Window } from '../../platform/desktop';
import { loadWindowBounds, saveWindowBounds } from './windowBounds';

/** What every window shows until its page does. */
export const WINDOW_BACKGROUND = '#141518';

let mainWindow: Window | undefined;
let opening: Promise<Window> | undefined;
let mayClose: () => boolean = () => false;
const listeners = new Set<() => void>();

/** The main window, unless it was closed for good. A hidden one still is the main window. */
export function getMainWindow(): Window | undefined {
  return mainWindow?.isDestroyed() ? undefined : mainWindow;
}

/** While `rule` answers true, closing the main window ends it; otherwise it only hides. */
export function letMainWindowCloseWhen(rule: () => boolean): void {
  mayClose = rule;
}

/** Calls back whenever the main window appears, hides or ends. */
export function onMainWindowChanged(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Makes the main window, or answers the one that exists; two calls at once make one. */
export function createMainWindow(): Promise<Window> {
  const existing = getMainWindow();
  if (existing) return Promise.resolve(existing);
  opening ??= openMainWindow().finally(() => {
    opening = undefined;
  });
  return opening;
}

async function openMainWindow(): Promise<Window> {
  const window = createWindow({ ...(await loadWindowBounds()), backgroundColor: WINDOW_BACKGROUND });
  mainWindow = window;
  window.on('close', (event) => {
    saveWindowBounds(window).catch((error) => console.error('[MainWindow] Bounds not saved:', error));
    if (mayClose()) return;
    event.cancel();
    void window.hide();
  });
  window.on('show', changed);
  window.on('hide', changed);
  window.on('closed', () => {
    if (mainWindow === window) mainWindow = undefined;
    changed();
  });
  await window.loadRoute();
  return window;
}

/** Brings the main window to the front, making it when there is none. */
export async function showMainWindow(): Promise<Window> {
  const window = await createMainWindow();
  await window.focus();
  return window;
}

function changed(): void {
  for (const listener of [...listeners]) listener();
}
