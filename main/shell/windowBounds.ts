import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { tryParseJson } from '../../common/json';
import { app, type Bounds, type Window } from '../../platform/desktop';
import { writeJsonAtomic } from '../../platform/files';

const DEFAULT_WINDOW_SIZE = { width: 1280, height: 860 };

const boundsFile = () => join(app.folder('data'), 'window-state.json');

/** The bounds the main window had last; without x and y the system places it. */
export async function loadWindowBounds(): Promise<typeof DEFAULT_WINDOW_SIZE & Partial<Bounds>> {
  const stored = tryParseJson(await readFile(boundsFile(), 'utf8').catch(() => ''));
  // With a value that no window can have, the program would never open again.
  const usable = Object.entries(stored ?? {}).filter(
    ([key, value]) => Number.isInteger(value) && (value > 0 || key === 'x' || key === 'y'),
  );
  return { ...DEFAULT_WINDOW_SIZE, ...Object.fromEntries(usable) };
}

export async function saveWindowBounds(window: Window | undefined): Promise<void> {
  // One that a quit breaks off while it opens does not know yet where the system has put it.
  if (!window?.isVisible()) return;
  const { width, height, x, y } = window.getBounds();
  await writeJsonAtomic(boundsFile(), { width, height, x, y });
}
