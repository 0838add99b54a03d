import { existsSync, readFileSync } from 'node:fs';
import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import { ASPECT_RATIOS, type AspectRatio, resolveVideoSize } from '../../../common/visualSpec';
import { app } from '../../../platform/desktop';
import { readTextIfThere, writeFileAtomic } from '../../../platform/files';
import { COMPOSITION_FILE } from './WorkspaceSnapshot';

export const DEFAULT_COMPOSITION_ID = 'default';

export interface DefaultCompositionOptions {
  compositionId?: string;
  durationSec?: number;
  /** Pixels. Without both of them the ratio gives the frame. */
  width?: number;
  height?: number;
  aspectRatio?: AspectRatio;
}

const templateFolder = () => join(app.folder('resources'), 'composition-template');

/** The page that a new workspace starts from. */
export function buildDefaultCompositionHtml({
  compositionId = DEFAULT_COMPOSITION_ID,
  durationSec = 6,
  width,
  height,
  aspectRatio = '16:9',
}: DefaultCompositionOptions = {}): string {
  const frame = width && height ? { width, height } : resolveVideoSize('720p', aspectRatio);
  // The shipped page is 1280 × 720 and lasts 6 seconds. It names these numbers, and its id, for nothing else.
  return readFileSync(join(templateFolder(), COMPOSITION_FILE), 'utf8')
    .replace(/\b(1280|720)(?=px|")/g, (side) => String(side === '1280' ? frame.width : frame.height))
    .replaceAll('data-duration="6"', `data-duration="${durationSec}"`)
    .replaceAll(`"${DEFAULT_COMPOSITION_ID}"`, () => `"${compositionId}"`);
}

export interface TemplateOptions {
  /** The frame of the page. */
  aspectRatio: AspectRatio;
  /** Only what is missing is copied. */
  keepExisting?: boolean;
}

/** Copies the starting files of a composition, as they ship with the program, into a workspace. */
export async function copyCompositionTemplate(
  target: string,
  { aspectRatio, keepExisting = false }: TemplateOptions,
): Promise<void> {
  const source = templateFolder();
  const [template, page] = [join(source, COMPOSITION_FILE), join(target, COMPOSITION_FILE)];
  try {
    // All but the page: that is written below in one piece, since somebody may be reading it.
    const filter = (file: string) => file !== template;
    await cp(source, target, { recursive: true, dereference: true, force: !keepExisting, filter });
  } catch (error) {
    const { code, path } = error as NodeJS.ErrnoException;
    if (code !== 'ENOENT' || path !== source) throw error;
    throw new Error(`Zeravuraru template directory not found: ${source}`);
  }
  if (keepExisting && existsSync(page)) return;
  await writeFileAtomic(page, buildDefaultCompositionHtml({ aspectRatio }));
}

/** A page that nobody has worked at gets the frame that the project has by now: else its film keeps the old one. */
export async function reframeTemplate(workspace: string, aspectRatio: AspectRatio = '16:9'): Promise<void> {
  const file = join(workspace, COMPOSITION_FILE);
  const page = await readTextIfThere(file);
  const others = ASPECT_RATIOS.filter((ratio) => ratio !== aspectRatio);
  const isOld = others.some((ratio) => buildDefaultCompositionHtml({ aspectRatio: ratio }) === page);
  if (isOld) await writeFileAtomic(file, buildDefaultCompositionHtml({ aspectRatio }));
}
