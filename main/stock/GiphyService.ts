import type { GiphyGif, GiphySearchResult } from '../../common/stock';
import { request, serviceConfig } from '../remote';
import { downloadToAssets } from './downloadToAssets';

const ANSWER_MS = 10_000;
const MOST_PER_PAGE = 50;

interface PageWish {
  offset?: number;
  limit?: number;
  rating?: string;
}

interface Rendition {
  url: string;
  /** Numbers as texts. */
  width: string;
  height: string;
}

interface GifData {
  id: string;
  title: string;
  url: string;
  images: { fixed_height?: Rendition; downsized?: Rendition; original: Rendition };
}

/** Animated GIFs. Every caller sets the pool's key before it asks. */
export class GiphyService {
  private apiKey = '';

  setApiKey(key: string): void {
    this.apiKey = key;
  }

  getApiKey(): string {
    if (!this.apiKey) throw new Error('Giphy API Key 未配置。');
    return this.apiKey;
  }

  searchGifs({ query, ...wish }: PageWish & { query: string }): Promise<GiphySearchResult> {
    return this.fetch('search', wish, { q: query });
  }

  trendingGifs(wish: PageWish = {}): Promise<GiphySearchResult> {
    return this.fetch('trending', wish);
  }

  /** Saves a found file among the project's images; answers its absolute path. */
  downloadAndSave(address: string, projectId: string, fileName: string): Promise<string> {
    return downloadToAssets(address, projectId, 'images', fileName);
  }

  private async fetch(
    list: 'search' | 'trending',
    { offset = 0, limit = 30, rating = 'g' }: PageWish,
    words: { q?: string } = {},
  ): Promise<GiphySearchResult> {
    const most = Math.min(limit, MOST_PER_PAGE);
    const search = new URLSearchParams({
      api_key: this.getApiKey(),
      ...words,
      offset: String(offset),
      limit: String(most),
      rating,
    });
    const response = await request(`${serviceConfig().gifsBaseUrl}gifs/${list}?${search}`, {
      headers: { Accept: 'application/json' },
      within: ANSWER_MS,
    });
    if (!response.ok) throw await readFailure(response);
    const { data, pagination } = (await response.json()) as {
      data: GifData[];
      pagination: { total_count: number };
    };
    return { gifs: data.map(mapGiphyGif), offset, limit: most, totalCount: pagination.total_count };
  }
}

export const giphyService = new GiphyService();

async function readFailure(response: Response): Promise<Error> {
  const body = await response.text().catch(() => '');
  if ([401, 403].includes(response.status)) return new Error('Giphy API Key 无效。');
  if (response.status === 429) return new Error('搜索过于频繁，请稍后再试');
  return new Error(`Giphy API 请求失败 (${response.status}): ${body.slice(0, 200)}`);
}

export function mapGiphyGif({ id, title, url, images }: GifData): GiphyGif {
  const preview = images.fixed_height ?? images.downsized ?? images.original;
  return {
    id,
    title,
    url,
    width: Number(preview.width),
    height: Number(preview.height),
    thumbnailUrl: preview.url,
    downloadUrl: images.original.url,
  };
}
