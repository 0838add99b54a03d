import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type AspectRatio, resolveVideoSize } from '../../../common/visual-spec';
import { writeFileAtomic } from '../../../platform/files';
import type { WorkspaceFiles } from '../../projects';
import { fontCatalog } from '../fonts';
import { compositionTemplateFolder, copyCompositionTemplate } from './compositionTemplate';
import { COMPOSITION_FILE } from './WorkspaceSnapshot';

/** What a new project or episode starts from: a composition that can be rendered, and the fonts for its captions. */
export const workspaceFiles: WorkspaceFiles = {
  async writeComposition(folder, { aspectRatio }) {
    await copyCompositionTemplate(folder);
    const template = await readFile(join(compositionTemplateFolder(), COMPOSITION_FILE), 'utf8');
    await writeFileAtomic(join(folder, COMPOSITION_FILE), inFrame(template, aspectRatio));
  },
  async writeFonts(folder) {
    const fonts = fontCatalog();
    await fonts.materializeFontsToDir(join(folder, 'fonts'), await fonts.getBundledCatalogFontSpecs());
  },
};

/** The template's page is 1280 × 720 and names these numbers for nothing but its frame. */
export function inFrame(template: string, aspectRatio: AspectRatio): string {
  const { width, height } = resolveVideoSize('720p', aspectRatio);
  return template.replace(/\b(1280|720)(?=px|")/g, (side) => String(side === '1280' ? width : height));
}
