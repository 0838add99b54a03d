import type { Database } from '../../../platform/database';
import { putBackFolders } from '../../../platform/files';
import { hasHostedService } from '../../service-config';
import { FontCatalogService } from './FontCatalogService';
import { forgetUnusedFonts } from './placeFont';
import { getUserFontsDir } from './userFonts';

/** The catalog of the running program, there from its start on. */
export let fontCatalogService: FontCatalogService | undefined;

export function initializeFontCatalogService(db: Database): FontCatalogService {
  fontCatalogService = new FontCatalogService({ db });
  return fontCatalogService;
}

/** Opens the catalog over the memory database and brings it up to date in the background. */
export function startFontCatalog(database: Database): void {
  const catalog = initializeFontCatalogService(database);
  const warn = (error: Error) => console.warn('[FontCatalogService]', error.message);
  putBackFolders(getUserFontsDir())
    .then(() => catalog.syncRemoteBundledManifest())
    .then(() => catalog.validateBundledFonts())
    .then(({ ok, errors }) => ok || console.warn('[FontCatalogService] Shipped fonts:', errors.join('; ')))
    .catch(warn);
  if (hasHostedService()) catalog.syncFromSupabase().catch(warn);
  forgetUnusedFonts().catch(warn);
}

/** To be called before a composition is checked, shown or rendered. What is missing is logged; the work goes on. */
export async function readyWorkspaceFonts(workspace: string, who: string): Promise<void> {
  const fonts = await fontCatalogService?.ensureWorkspaceFontsReady(workspace);
  if (fonts?.ok === false) console.warn(`[${who}] workspace fonts incomplete:`, fonts.error);
}
