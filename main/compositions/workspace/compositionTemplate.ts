import { existsSync } from 'node:fs';
import { cp, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type AspectRatio, resolveVideoSize } from '../../../common/visual-spec';
import { app } from '../../../platform/desktop';
import { writeFileAtomic } from '../../../platform/files';
import { COMPOSITION_FILE } from './WorkspaceSnapshot';

export interface TemplateOptions {
  /** The frame of the page. */
  aspectRatio: AspectRatio;
  /** Only what is missing is copied. */
  keepExisting?: boolean;
  source?: string;
}

/** Copies the starting files of a composition, as they ship with the program, into a workspace. */
export async function copyCompositionTemplate(
  target: string,
  {
    aspectRatio,
    keepExisting = false,
    source = join(app.folder('resources'), 'composition-template'),
  }: TemplateOptions,
): Promise<void> {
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
  await writeFileAtomic(page, inFrame(await readFile(template, 'utf8'), aspectRatio));
}

/** The template's page is 1280 × 720 and names these numbers for nothing but its frame. */
function inFrame(template: string, aspectRatio: AspectRatio): string {
  const { width, height } = resolveVideoSize('720p', aspectRatio);
  return template.replace(/\b(1280|720)(?=px|")/g, (side) => String(side === '1280' ? width : height));
}
