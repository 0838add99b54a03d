/*
 * Connects the requests of windows about sound effects to the catalog, the user's own library, the
 * cache scanner and the generation queue. Catalog requests first get hold of the service, and
 * listing and searching also wait until it is filled. Changes to the user's sounds share one path
 * that updates the search index after success and turns known errors into answers with a code.
 * Placing a sound in a project or on a node has a similar wrapper with codes of its own. The
 * services are looked up when a request arrives, not at registration.
 */
import { type AnswerOf, type AskOf, IPC_CHANNELS, type IpcFailure, ipcFail } from '../../bridge';
import { toSfxQueueItem } from '../../common/tasks';
import { FfmpegService } from '../media';
import { answer, explainFailure, registerIpcHandler } from '../requests';
import { broadcastSfxQueue, followQueue, registerQueueRequests } from '../tasks';
import { applyToNode } from './applyToNode';
import { readHostedCategories } from './catalog/readHostedSounds';
import { SfxCatalogMaterializeError } from './catalog/SfxCatalogMaterializeError';
import type { SfxCatalogService } from './catalog/SfxCatalogService';
import { resolveJianyingCachePath } from './own/jianyingCachePaths';
import { UserSfxCatalogError } from './own/UserSfxCatalogError';
import type { UserSfxCatalogService } from './own/UserSfxCatalogService';
import { requestSfxGeneration } from './requestSfxGeneration';
import { jianyingCacheScannerService, sfxCatalogService, userSfxCatalogService } from './sfxCatalog';

/** What windows may ask about sound effects, and the list of those that are being made. */
export function registerSfxHandlers(): void {
  const { sfx } = IPC_CHANNELS;
  // Retrying runs the same work as a first request, so both channels share one handler.
  const generate = answer('Failed to generate the sound effect', requestSfxGeneration);
  registerIpcHandler(sfx.generate, generate);
  registerIpcHandler(sfx.retry, generate);
  registerQueueRequests(sfx, followQueue(broadcastSfxQueue, toSfxQueueItem));

  registerIpcHandler(sfx.listCatalog, answer('Failed to list the sounds', listCatalog));
  // Without the service the categories are read straight from the host, so this request does not
  // need the catalog to be available.
  registerIpcHandler(sfx.listCategories, () => sfxCatalogService?.listCategories() ?? readHostedCategories());
  registerIpcHandler(
    sfx.searchCatalog,
    answer('Failed to search the sounds', async (ask) => ({
      success: true as const,
      ...(await openFilledCatalog()).searchMatches(ask),
    })),
  );
  registerIpcHandler(sfx.importCatalog, answer('Failed to import the sound', importCatalog));
  registerIpcHandler(sfx.applyCatalog, answer('Failed to apply the sound', applyCatalog));

  registerIpcHandler(sfx.listJianyingCache, answer('Failed to list the cached sounds', listJianyingCache));
  // Registered without the wrapper used around it, since it turns its own errors into a failed
  // answer.
  registerIpcHandler(sfx.probeAudioDuration, probeAudioDuration);
  registerIpcHandler(
    sfx.importUserFromJianying,
    answer('Failed to import the sound', (ask) =>
      changeOwn(async (own) => {
        const { entryId } = await own.importFromSource(ask);
        return { success: true as const, entryId };
      }),
    ),
  );
  registerIpcHandler(
    sfx.updateUserEntry,
    answer('Failed to change the sound', ({ entryId, metadata }) =>
      changeOwn((own) => {
        // Returns nothing, so the id for the index update is taken from the request.
        own.updateEntry(entryId, metadata);
        return { success: true as const, entryId };
      }),
    ),
  );
  registerIpcHandler(
    sfx.deleteUserEntry,
    answer('Failed to delete the sound', ({ entryId }) =>
      changeOwn(async (own) => {
        await own.deleteEntry(entryId);
        return { success: true as const, entryId };
      }),
    ),
  );
}

/**
 * For requests that cannot do without the catalog: it throws instead of handing back undefined.
 */
function openCatalog(): SfxCatalogService {
  if (!sfxCatalogService) throw new Error('SFX catalog unavailable');
  return sfxCatalogService;
}

async function openFilledCatalog(): Promise<SfxCatalogService> {
  const catalog = openCatalog();
  await catalog.ensureFilled();
  return catalog;
}

async function listCatalog(ask: AskOf<'sfx:listCatalog'>): Promise<AnswerOf<'sfx:listCatalog'>> {
  const catalog = await openFilledCatalog();
  // The request may come without any argument. A limit, even 0, asks for a page; without one the
  // whole list is returned and total is its length.
  const { limit, ...page } = ask ?? {};
  if (limit !== undefined) return { success: true, ...catalog.listEntriesPage({ ...page, limit }) };
  const entries = catalog.listEntries();
  return { success: true, entries, total: entries.length };
}

async function importCatalog(ask: AskOf<'sfx:importCatalog'>): Promise<AnswerOf<'sfx:importCatalog'>> {
  const { entryId, projectId, overwrite } = ask;
  // Opened outside the wrapper below, so a missing catalog is thrown on and not reported as
  // DOWNLOAD_FAILED.
  const catalog = openCatalog();
  return withPlacingCode(async () => ({
    success: true,
    ...(await catalog.materializeEntry(entryId, projectId, { overwrite })),
  }));
}

async function applyCatalog(ask: AskOf<'sfx:applyCatalog'>): Promise<AnswerOf<'sfx:applyCatalog'>> {
  const { entryId, overwrite, ...place } = ask;
  // Called only for its check: it stops the request early when there is no catalog, and the result
  // is not needed.
  openCatalog();
  return withPlacingCode(async () => {
    const { assetUrl, resultDuration } = await applyToNode(entryId, place, { overwrite });
    return { success: true, assetUrl, resultDuration };
  });
}

async function withPlacingCode<Answer>(work: () => Promise<Answer>): Promise<Answer | IpcFailure> {
  try {
    return await work();
  } catch (error) {
    // Errors of the catalog's own kind keep their code; anything else, such as a failed write, is
    // reported as DOWNLOAD_FAILED.
    const code = error instanceof SfxCatalogMaterializeError ? error.code : 'DOWNLOAD_FAILED';
    return ipcFail(explainFailure(error), code);
  }
}

async function listJianyingCache(): Promise<AnswerOf<'sfx:listJianyingCache'>> {
  if (!jianyingCacheScannerService) throw new Error('Jianying cache scanner unavailable');
  return { success: true, ...(await jianyingCacheScannerService.scan()) };
}

async function probeAudioDuration({
  absolutePath,
}: AskOf<'sfx:probeAudioDuration'>): Promise<AnswerOf<'sfx:probeAudioDuration'>> {
  try {
    // The path comes from a window, so it must resolve to a place inside a cache folder before the
    // file is opened.
    const file = await resolveJianyingCachePath(absolutePath);
    const durationSeconds = await new FfmpegService().getDuration(file);
    // Refuses NaN, infinity, zero and negative numbers, so a successful answer carries a length
    // that can be used.
    if (!(Number.isFinite(durationSeconds) && durationSeconds > 0)) throw new Error('Invalid duration');
    return { success: true, durationSeconds };
  } catch (error) {
    return ipcFail(explainFailure(error), 'PROBE_FAILED');
  }
}

/** Changes the user's own sounds, and has the search know. */
async function changeOwn<Answer extends { entryId: string }>(
  work: (own: UserSfxCatalogService) => Answer | Promise<Answer>,
): Promise<Answer | (IpcFailure & { existingEntryId?: string })> {
  if (!userSfxCatalogService) throw new Error('User SFX catalog unavailable');
  try {
    const changed = await work(userSfxCatalogService);
    // Runs only after the work has succeeded, and after a deletion too, when the id no longer has
    // an entry. This is why the work must return the entryId.
    sfxCatalogService?.reindexUserEntry(changed.entryId);
    return changed;
  } catch (error) {
    // Unknown errors are thrown on, so the wrapper at the registration deals with them; only the
    // library's own errors become answers here.
    if (!(error instanceof UserSfxCatalogError)) throw error;
    const { existingEntryId } = error;
    // The id of the existing sound is set for ALREADY_IMPORTED; in other failures the field is
    // left out entirely.
    return { ...ipcFail(error.message, error.code), ...(existingEntryId && { existingEntryId }) };
  }
}
