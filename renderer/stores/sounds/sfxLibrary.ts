import type { AskOf } from '../../../bridge';
import type { SfxCatalogEntry } from '../../../common/sounds';

// The sound library. Its list is long and asked for by every browser of sounds, so the window keeps it.

let catalog: Promise<SfxCatalogEntry[]> | undefined;

/** Every sound; empty while they cannot be had. */
export function getCachedSfxCatalog(): Promise<SfxCatalogEntry[]> {
  catalog ??= readCatalog();
  return catalog;
}

async function readCatalog(): Promise<SfxCatalogEntry[]> {
  const answer = await appBridge.sfx.listCatalog().catch(() => undefined);
  if (answer?.success) return answer.entries;
  catalog = undefined;
  return [];
}

export function clearSfxCatalogCache(): void {
  catalog = undefined;
}

export const listSfxCatalog = (ask?: AskOf<'sfx:listCatalog'>) => appBridge.sfx.listCatalog(ask);
export const listSfxCategories = () => appBridge.sfx.listCategories();
export const searchSfxCatalog = (ask: AskOf<'sfx:searchCatalog'>) => appBridge.sfx.searchCatalog(ask);
export const importSfxCatalog = (ask: AskOf<'sfx:importCatalog'>) => appBridge.sfx.importCatalog(ask);
export const listJianyingSfxCache = () => appBridge.sfx.listJianyingCache();
export const probeSfxAudioDuration = (absolutePath: string) =>
  appBridge.sfx.probeAudioDuration({ absolutePath });

export const importUserSfxFromJianying = (ask: AskOf<'sfx:importUserFromJianying'>) =>
  thenForget(appBridge.sfx.importUserFromJianying(ask));
export const updateUserSfxEntry = (ask: AskOf<'sfx:updateUserEntry'>) =>
  thenForget(appBridge.sfx.updateUserEntry(ask));
export const deleteUserSfxEntry = (entryId: string) => thenForget(appBridge.sfx.deleteUserEntry({ entryId }));

/** The kept list is old once the user's own sounds have changed. */
async function thenForget<Answer extends { success: boolean }>(request: Promise<Answer>): Promise<Answer> {
  const answer = await request;
  if (answer.success) clearSfxCatalogCache();
  return answer;
}
