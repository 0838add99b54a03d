import { join } from 'node:path';
import type { WorkspaceFiles } from '../../projects';
import { fontCatalog } from '../fonts';
import { copyCompositionTemplate } from './compositionTemplate';

/** What a new project or episode starts from: a composition that can be rendered, and the fonts for its captions. */
export const workspaceFiles: WorkspaceFiles = {
  writeComposition: (folder, { aspectRatio }) => copyCompositionTemplate(folder, { aspectRatio }),
  async writeFonts(folder) {
    const fonts = fontCatalog();
    await fonts.materializeFontsToDir(join(folder, 'fonts'), await fonts.getBundledCatalogFontSpecs());
  },
};
