import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { app, type Bounds, type Window } from '../../platform/desktop';
import { writeJsonAtomic } from '../../platform/files';

const DEFAULT_WINDOW_SIZE = { width: 1280, height: 860 };

const boundsFile = () => join(app.folder('data'), 'window-state.json');

/** The bounds the main window had last; without x and y the system places it. */
export async function loadWindowBounds(): Promise<typeof DEFAULT_WINDOW_SIZE & Partial<Bounds>> {
  try {
    return { ...DEFAULT_WINDOW_SIZE, ...JSON.parse(await readFile(boundsFile(), 'utf8')) };
  } catch {
    return DEFAULT_WINDOW_SIZE;
  }
}

export async function saveWindowBounds(window: Window | undefined): Promise<void> {
  if (!window || window.isDestroyed()) return;
  const { width, height, x, y } = window.getBounds();
  await writeJsonAtomic(boundsFile(), { width, height, x, y });
}
