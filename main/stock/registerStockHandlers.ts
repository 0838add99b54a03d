/*
 * Connects the window's stock requests to the Pexels and Giphy clients. Queries first fetch the
 * pool's key and set it on the shared client, then pass the wish on. Imports need no key: they
 * save the chosen items one by one and answer with an envelope that lists successes and failures.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { assertSafePathSegment } from '../projects';
import { answer, registerIpcHandler } from '../requests';
import { giphyService } from './GiphyService';
import { importStockItems } from './importStockItems';
import { mediaApiKeyPool } from './MediaApiKeyPool';
import { pexelsClient } from './PexelsClient';

// Searches answer without an envelope: what they throw rejects the window's request.

export function registerPexelsHandlers(): void {
  const { pexels } = IPC_CHANNELS;
  // The type only selects the method and is split off, so the rest fits either search.
  registerIpcHandler(pexels.search, async ({ type, ...search }) => {
    // Repeated before each query because the client starts without a key. The pool remembers its
    // choice, so after the first success this costs no further lookup.
    pexelsClient.setApiKey(await mediaApiKeyPool.getKey('pexels'));
    return type === 'photo' ? pexelsClient.searchPhotos(search) : pexelsClient.searchVideos(search);
  });
  registerIpcHandler(pexels.feed, async ({ type, ...wish }) => {
    pexelsClient.setApiKey(await mediaApiKeyPool.getKey('pexels'));
    return type === 'photo' ? pexelsClient.getCuratedPhotos(wish) : pexelsClient.getPopularVideos(wish);
  });
  registerIpcHandler(
    pexels.import,
    answer('导入失败', async ({ projectId, items }) => {
      // Checked once before the loop, so a bad project id fails the whole import; thrown inside
      // it, the same error would be recorded for each item.
      assertSafePathSegment(projectId, 'project slug');
      return ipcOk(
        await importStockItems(items, ({ downloadUrl, fileName, type }) =>
          pexelsClient.downloadAndSave(downloadUrl, projectId, fileName, type),
        ),
      );
    }),
  );
}

export function registerGiphyHandlers(): void {
  const { giphy } = IPC_CHANNELS;
  registerIpcHandler(giphy.search, async (search) => {
    giphyService.setApiKey(await mediaApiKeyPool.getKey('giphy'));
    return giphyService.searchGifs(search);
  });
  registerIpcHandler(giphy.trending, async (wish) => {
    giphyService.setApiKey(await mediaApiKeyPool.getKey('giphy'));
    return giphyService.trendingGifs(wish);
  });
  registerIpcHandler(
    giphy.import,
    answer('导入失败', async ({ projectId, items }) =>
      ipcOk(
        await importStockItems(items, ({ downloadUrl, fileName }) =>
          giphyService.downloadAndSave(downloadUrl, projectId, fileName),
        ),
      ),
    ),
  );
}
