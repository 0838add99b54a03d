import type { Database } from '../../platform/database';
import { hasHostedService } from '../service-config';
import { SfxCatalogService } from './catalog/SfxCatalogService';
import { JianyingCacheScannerService } from './own/JianyingCacheScannerService';
import { UserSfxCatalogService } from './own/UserSfxCatalogService';

// The sound library of the running program. Nothing is there when it could not be opened.
export let userSfxCatalogService: UserSfxCatalogService | undefined;
export let jianyingCacheScannerService: JianyingCacheScannerService | undefined;
export let sfxCatalogService: SfxCatalogService | undefined;

/** Opens the library over the memory database. */
export function initializeSfxCatalogService(db: Database): SfxCatalogService {
  sfxCatalogService = undefined;
  userSfxCatalogService = new UserSfxCatalogService({ db });
  jianyingCacheScannerService = new JianyingCacheScannerService(userSfxCatalogService);
  sfxCatalogService = new SfxCatalogService({ db, userSfxCatalogService });
  return sfxCatalogService;
}

/** Opens it and brings the hosted sounds up to date in the background. Never fails: the program runs without it. */
export function startSounds(db: Database): void {
  const warn = (error: Error) => console.warn('[SfxCatalogService]', error.message);
  try {
    const catalog = initializeSfxCatalogService(db);
    if (hasHostedService()) catalog.syncFromSupabase().catch(warn);
  } catch (error) {
    warn(error as Error);
  }
}
