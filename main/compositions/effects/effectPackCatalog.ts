import type { Database } from '../../../platform/database';
import { hasHostedService } from '../../service-config';
import { EffectPackCatalogService } from './EffectPackCatalogService';

/** The catalog of the running program. */
export let effectPackCatalogService: EffectPackCatalogService | undefined;

export function initializeEffectPackCatalogService(database: Database): EffectPackCatalogService {
  effectPackCatalogService = new EffectPackCatalogService(database);
  return effectPackCatalogService;
}

/** Opens the catalog over the memory database and brings it up to date in the background. */
export function startEffectPackCatalog(database: Database): void {
  const catalog = initializeEffectPackCatalogService(database);
  const filled = hasHostedService() ? catalog.syncFromSupabase() : catalog.ensureFilled();
  filled.catch((error) => console.warn('[EffectPackCatalogService]', error.message));
}
