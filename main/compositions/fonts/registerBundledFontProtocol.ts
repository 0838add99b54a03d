/*
 * Serves font files to the windows under a URL scheme of their own. The URL is split into a font
 * id and a weight, the catalog finds the file for them, and that file becomes the response. A
 * malformed URL or an absent catalog gives 400, a later failure 500.
 */
import { messageOf } from '../../../common/errors';
import { schemes } from '../../../platform/desktop';
import { createLocalFileResponse } from '../../../platform/files';
import { fontCatalogService } from './fontCatalog';

/** Shows catalog fonts in the windows: bundledfont://<font id>/<weight>. */
export function registerBundledFontProtocol(): void {
  schemes.handle('bundledfont', async ({ url, headers }) => {
    const wanted = parseBundledFontUrl(url);
    if (!wanted || !fontCatalogService) return { status: 400, body: 'Invalid bundledfont URL' };
    try {
      const file = await fontCatalogService.resolveFontFile(wanted.fontId, wanted.weight);
      // Awaited here so that a rejection still lands in the catch below.
      return await createLocalFileResponse({ headers }, file);
    } catch (error) {
      console.error('[bundledfont://] ERROR', error);
      return { status: 500, body: messageOf(error, 'Failed to load font') };
    }
  });
}

export function parseBundledFontUrl(url: string): { fontId: string; weight: number } | undefined {
  const [, id, weight] = /^bundledfont:\/\/([^/?#]+)\/(\d+)/.exec(url) ?? [];
  try {
    return id && weight ? { fontId: decodeURIComponent(id), weight: Number(weight) } : undefined;
  } catch {
    return undefined;
  }
}
