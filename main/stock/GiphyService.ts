/*
 * Searches Giphy, lists its trending GIFs and saves chosen ones into a project. Both queries run
 * through one private fetch, which caps the page size, checks the answer against the schemas and
 * maps each GIF to the program's own shape. The key is state of the shared instance and must be
 * set before a query; downloads do not use it.
 */
import { z } from 'zod';
import type { GiphyGif, GiphySearchResult } from '../../common/stock';
import { request } from '../remote';
import { translateMain } from '../requests';
import { serviceConfig } from '../service-config';
import { downloadToAssets } from './downloadToAssets';
import { figure, readAnswer, resultsOf, words } from './readAnswer';

const ANSWER_MS = 10_000;
const MOST_PER_PAGE = 50;

interface PageWish {
  offset?: number;
  limit?: number;
  rating?: string;
}

// What the service sends; other fields are not read.
const renditionSchema = z.object({ url: z.string(), width: figure, height: figure });
/**
 * Only the id and the original rendition are required. A broken smaller rendition counts as
 * absent, so it does not cost the whole GIF, while a GIF without a usable original is left out by
 * resultsOf.
 */
const gifSchema = z.object({
  id: z.string(),
  title: words,
  url: words,
  images: z.object({
    fixed_height: renditionSchema.optional().catch(undefined),
    downsized: renditionSchema.optional().catch(undefined),
    original: renditionSchema,
  }),
});
const pageSchema = z.object({
  data: resultsOf(gifSchema),
  pagination: z.object({ total_count: figure }),
});

/** Animated GIFs. Every caller sets the pool's key before it asks. */
export class GiphyService {
  private apiKey = '';

  setApiKey(key: string): void {
    this.apiKey = key;
  }

  getApiKey(): string {
    // Throws while the query is still being built, so without a key no request goes out.
    if (!this.apiKey) throw new Error(translateMain('assets.stockFailures.giphyKeyMissing'));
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

  /**
   * The words are spread into the query as they are. For trending they stay an empty object,
   * because URLSearchParams would write an undefined q as the text "undefined".
   */
  private async fetch(
    list: 'search' | 'trending',
    { offset = 0, limit = 30, rating = 'g' }: PageWish,
    words: { q?: string } = {},
  ): Promise<GiphySearchResult> {
    // The capped number is also what the result reports: a wish for 80 asks for 50 and answers
    // limit 50, so a caller that adds limit to offset skips nothing.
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
    const { data, pagination } = readAnswer(pageSchema, await response.json());
    return { gifs: data.map(mapGiphyGif), offset, limit: most, totalCount: pagination.total_count };
  }
}

export const giphyService = new GiphyService();

async function readFailure(response: Response): Promise<Error> {
  // A body that cannot be read counts as empty, so the status still decides the message.
  const body = await response.text().catch(() => '');
  const { status } = response;
  if ([401, 403].includes(status)) return new Error(translateMain('assets.stockFailures.giphyKeyRefused'));
  if (status === 429) return new Error(translateMain('assets.stockFailures.tooOften'));
  const refusal = { service: 'Giphy', status, reason: body.slice(0, 200) };
  return new Error(translateMain('assets.stockFailures.failed', refusal));
}

function mapGiphyGif({ id, title, url, images }: z.output<typeof gifSchema>): GiphyGif {
  // Takes the first rendition present. Width and height belong to this preview and not to the
  // original, which is what gets downloaded: with a 200 by 100 fixed_height and an 800 by 400
  // original, the result says 200 by 100.
  const preview = images.fixed_height ?? images.downsized ?? images.original;
  return {
    id,
    title,
    url,
    width: preview.width,
    height: preview.height,
    thumbnailUrl: preview.url,
    downloadUrl: images.original.url,
  };
}
