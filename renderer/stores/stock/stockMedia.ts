import { messageOf } from '../../../common/errors';
import type {
  GiphyGif,
  PexelsPhoto,
  PexelsPhotoPage,
  PexelsVideo,
  PexelsVideoPage,
} from '../../../common/stock';
import { t } from '../../language';
import { dataOf } from '../dataOf';
import { giphyFileExtension, STOCK_PAGE_SIZE } from './stockSearch';

/** Where stock media come from. */
export type StockMediaTab = 'pexels-photo' | 'pexels-video' | 'giphy';
export type StockMediaResult = PexelsPhoto | PexelsVideo | GiphyGif;

/** A result that was chosen. */
export interface StockMediaItem {
  source: StockMediaTab;
  id: string | number;
  downloadUrl: string;
  photographer?: string;
}

/** What to do with an item whose file the project has already. */
export interface ImportDecision {
  item: StockMediaItem;
  fileName: string;
  action: 'skip' | 'overwrite';
}

/** A file of the project. */
export interface ImportedMedia {
  name: string;
  type: 'image' | 'video';
}

export interface StockPage {
  items: StockMediaResult[];
  /** In all pages. */
  total: number;
  hasMore: boolean;
}

/** One page of results; without a keyword of what the service recommends. Throws what the service says. */
export async function searchStockMedia(tab: StockMediaTab, keyword: string, page = 1): Promise<StockPage> {
  if (tab === 'giphy') {
    const wish = { offset: (page - 1) * STOCK_PAGE_SIZE, limit: STOCK_PAGE_SIZE };
    const found = await (keyword
      ? appBridge.giphy.search({ query: keyword, ...wish })
      : appBridge.giphy.trending(wish));
    const { gifs: items, totalCount: total } = found;
    return { items, total, hasMore: items.length > 0 && wish.offset + items.length < total };
  }
  const wish = { type: tab === 'pexels-video' ? 'video' : 'photo', page, perPage: STOCK_PAGE_SIZE } as const;
  const found = await (keyword
    ? appBridge.pexels.search({ query: keyword, ...wish })
    : appBridge.pexels.feed(wish));
  const { photos, videos, nextPage } = found as Partial<PexelsPhotoPage & PexelsVideoPage>;
  return { items: photos ?? videos ?? [], total: found.totalResults, hasMore: Boolean(nextPage) };
}

export function toStockMediaItem(source: StockMediaTab, result: StockMediaResult): StockMediaItem {
  const { id, downloadUrl } = result;
  if ('photographer' in result) return { source, id, downloadUrl, photographer: result.photographer };
  return { source, id, downloadUrl, ...('user' in result && { photographer: result.user.name }) };
}

/** The name under which the project keeps it, unless another is chosen. */
export function stockMediaFileName({ source, id, downloadUrl }: StockMediaItem): string {
  if (source === 'giphy') return `giphy_${id}${giphyFileExtension(downloadUrl)}`;
  return `pexels_${id}.${source === 'pexels-video' ? 'mp4' : 'jpg'}`;
}

const typeOf = ({ source }: StockMediaItem) => (source === 'pexels-video' ? 'video' : 'image');

/** Puts one item into the project. Throws when it does not get there. */
export async function importStockMediaItem(
  projectId: string,
  item: StockMediaItem,
  fileName = stockMediaFileName(item),
): Promise<ImportedMedia> {
  const { source, id, downloadUrl, photographer = '' } = item;
  const fallback = t('canvas.hashtag.importError');
  const answer =
    source === 'giphy'
      ? await appBridge.giphy.import({ projectId, items: [{ id: String(id), downloadUrl, fileName }] })
      : await appBridge.pexels.import({
          projectId,
          items: [
            {
              id: Number(id),
              type: source === 'pexels-video' ? 'video' : 'photo',
              downloadUrl,
              fileName,
              photographer,
            },
          ],
        });
  const { imported, failed } = dataOf(answer, fallback);
  if (!imported[0]) throw new Error(failed[0]?.error || fallback);
  return { name: imported[0].fileName, type: typeOf(item) };
}

export interface StockImport {
  /** Those that the project has now, skipped ones included. */
  imported: ImportedMedia[];
  failed: { item: StockMediaItem; error: string }[];
}

/** One after the other, those with a decision first. A failed one does not stop the next. */
export async function importStockMedia(
  projectId: string,
  items: readonly StockMediaItem[],
  decisions: readonly ImportDecision[] = [],
): Promise<StockImport> {
  const decided = new Set(decisions.map(({ item }) => item));
  const others = items
    .filter((item) => !decided.has(item))
    .map((item) => ({ item, fileName: stockMediaFileName(item), action: 'overwrite' as const }));
  const result: StockImport = { imported: [], failed: [] };
  for (const { item, fileName, action } of [...decisions, ...others]) {
    try {
      const isThere = action === 'skip';
      result.imported.push(
        isThere
          ? { name: fileName, type: typeOf(item) }
          : await importStockMediaItem(projectId, item, fileName),
      );
    } catch (error) {
      result.failed.push({ item, error: messageOf(error, t('canvas.hashtag.importError')) });
    }
  }
  return result;
}
