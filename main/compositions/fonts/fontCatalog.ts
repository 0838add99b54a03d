import { type Database, openDatabase } from '../../../platform/database';
import { FontCatalogService } from './FontCatalogService';
import { forgetUnusedFonts } from './placeFont';

let shared: FontCatalogService | undefined;

/** The catalog of the running program; before its start one that knows the shipped fonts. */
export function fontCatalog(): FontCatalogService {
  shared ??= new FontCatalogService({ db: openDatabase(':memory:') });
  return shared;
}

/** Makes the catalog of the running program. */
export function initializeFontCatalogService(db: Database): FontCatalogService {
  shared = new FontCatalogService({ db });
  return shared;
}

/** Opens the catalog over the memory database and brings it up to date in the background. */
export function startFontCatalog(database: Database): void {
  const catalog = initializeFontCatalogService(database);
  const warn = (error: Error) => console.warn('[FontCatalogService]', error.message);
  catalog
    .syncRemoteBundledManifest()
    .then(() => catalog.validateBundledFonts())
    .then(({ ok, errors }) => ok || console.warn('[FontCatalogService] Shipped fonts:', errors.join('; ')))
    .catch(warn);
  catalog.syncFromSupabase().catch(warn);
  forgetUnusedFonts().catch(warn);
}

/** To be called before a composition is checked, shown or rendered. What is missing is logged; the work goes on. */
export async function readyWorkspaceFonts(workspace: string, who: string): Promise<void> {
  const { ok, error } = await fontCatalog().ensureWorkspaceFontsReady(workspace);
  if (!ok) console.warn(`[${who}] workspace fonts incomplete:`, error);
}
