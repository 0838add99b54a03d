import { join } from 'node:path';
import { openDatabase } from '../../../platform/database';
import type { WorkspaceFiles } from '../../projects';
import { FontCatalogService, fontCatalogService } from '../fonts';
import { copyCompositionTemplate } from './compositionTemplate';

/** What a new project or episode starts from: a composition that can be rendered, and the fonts for its captions. */
export const workspaceFiles: WorkspaceFiles = {
  writeComposition: copyCompositionTemplate,
  async writeFonts(folder) {
    const fonts = fontCatalogService ?? new FontCatalogService({ db: openDatabase(':memory:') });
    await fonts.materializeFontsToDir(join(folder, 'fonts'), await fonts.getBundledCatalogFontSpecs());
  },
};
