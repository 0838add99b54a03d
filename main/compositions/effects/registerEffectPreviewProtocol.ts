import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { schemes } from '../../../platform/desktop';
import { resolveZeravurarusCliPath } from '../commandLine/commandLine';
import { fontCatalogService } from '../fonts';
import { buildEffectPreview } from './buildEffectPreview';
import { effectPackCatalogService } from './effectPackCatalog';

/** The code of a pack comes from a service: it runs, and reaches nothing. */
const POLICY =
  "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data:; font-src data:";

let gsap: Promise<string> | undefined;

/** Shows effects in frames of the windows: effectpreview://<slug>. */
export function registerEffectPreviewProtocol(): void {
  schemes.handle('effectpreview', async ({ url }) => {
    const slug = /^effectpreview:\/\/([a-z0-9-]+)/.exec(url)?.[1] ?? '';
    const pack = effectPackCatalogService?.getBySlug(slug);
    if (!pack) return { status: 404, body: `No effect "${slug}"` };
    gsap ??= readGsap();
    gsap.catch(() => {
      gsap = undefined;
    });
    const body = await buildEffectPreview(pack, {
      gsap: await gsap,
      fontFaces: async (text) => (await fontCatalogService?.embedFonts(pack.fontSpecs, text)) ?? '',
    });
    return { status: 200, headers: { 'Content-Type': 'text/html; charset=utf-8' }, body, policy: POLICY };
  });
}

/** The copy that films are rendered with. */
function readGsap(): Promise<string> {
  return readFile(join(dirname(resolveZeravurarusCliPath()), 'assets', 'gsap', 'gsap.min.js'), 'utf8');
}
