import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { assertSafePathSegment } from '../projects';
import { answer, registerIpcHandler } from '../shell';
import { searchGifs, trendingGifs } from './giphy';
import { importStockItems } from './importStockItems';
import { getCuratedPhotos, getPopularVideos, searchPhotos, searchVideos } from './pexels';

// Searches answer without an envelope: what they throw rejects the window's request.

export function registerPexelsHandlers(): void {
  const { pexels } = IPC_CHANNELS;
  registerIpcHandler(pexels.search, ({ type, ...search }) =>
    type === 'photo' ? searchPhotos(search) : searchVideos(search),
  );
  registerIpcHandler(pexels.feed, ({ type, ...wish }) =>
    type === 'photo' ? getCuratedPhotos(wish) : getPopularVideos(wish),
  );
  registerIpcHandler(
    pexels.import,
    answer('导入失败', async ({ projectId, items }) => {
      assertSafePathSegment(projectId, 'project slug');
      const folderOf = ({ type }: { type: string }) => (type === 'photo' ? 'images' : 'videos');
      return ipcOk(await importStockItems(projectId, items, folderOf));
    }),
  );
}

export function registerGiphyHandlers(): void {
  const { giphy } = IPC_CHANNELS;
  registerIpcHandler(giphy.search, searchGifs);
  registerIpcHandler(giphy.trending, trendingGifs);
  registerIpcHandler(
    giphy.import,
    answer('导入失败', async ({ projectId, items }) =>
      ipcOk(await importStockItems(projectId, items, () => 'images')),
    ),
  );
}
