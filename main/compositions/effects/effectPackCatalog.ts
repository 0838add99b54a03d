import type { Database } from '../../../platform/database';
import { EffectPackCatalogService } from './EffectPackCatalogService';

/** The catalog of the running program. */
export let effectPackCatalogService: EffectPackCatalogService | undefined;

export function initializeEffectPackCatalogService(database: Database): EffectPackCatalogService {
  effectPackCatalogService = new EffectPackCatalogService(database);
  return effectPackCatalogService;
}

/** Opens the catalog over the memory database and brings it up to date in the background. */
export function startEffectPackCatalog(database: Database): void {
  initializeEffectPackCatalogService(database)
    .syncFromSupabase()
    .catch((error) => console.warn('[EffectPackCatalogService]', error.message));
}
