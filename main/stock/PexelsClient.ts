/*
 * Searches Pexels for photos and videos, lists curated and popular ones, and saves chosen files
 * into a project. The four public queries differ only in path, parameters and usual page size;
 * they pass through photos or videos, which check the answer and map it, and both rest on one
 * private fetch. The key is state of the shared instance and must be set before a query. Failed
 * answers become translated errors.
 */
import { z } from 'zod';
import type { PexelsPhoto, PexelsPhotoPage, PexelsVideo, PexelsVideoPage } from '../../common/stock';
import { request } from '../remote';
import { translateMain } from '../requests';
import { serviceConfig } from '../service-config';
import { downloadToAssets } from './downloadToAssets';
import { figure, readAnswer, resultsOf, words } from './readAnswer';

const ANSWER_MS = 10_000;
const MOST_PER_PAGE = 80;

interface PageWish {
  page?: number;
  perPage?: number;
}

type PageParameters = Record<string, string | number | undefined>;

export interface PexelsSearch extends PageWish {
  query: string;
  orientation?: string;
  size?: string;
}

// What the service sends; other fields are not read.
const photoSchema = z.object({
  id: z.number(),
  url: words,
  photographer: words,
  photographer_url: words,
  alt: words,
  width: figure,
  height: figure,
  src: z.object({ medium: z.string(), original: z.string() }),
  avg_color: words,
});
/**
 * A video needs its id and a user object; without them resultsOf leaves it out. The two lists are
 * forgiving as a whole: one malformed entry turns the entire list into an empty one, and
 * toPexelsVideo then falls back.
 */
const videoSchema = z.object({
  id: z.number(),
  url: words,
  image: words,
  duration: figure,
  width: figure,
  height: figure,
  user: z.object({ name: words, url: words }),
  video_pictures: z.array(z.object({ picture: z.string() })).catch([]),
  video_files: z.array(z.object({ quality: words, link: z.string() })).catch([]),
});
/**
 * Shared by both kinds of page. A missing or malformed next_page becomes null, and missing counts
 * become 0, so only the list of results can make the whole answer fail.
 */
const pageSchema = z.object({
  total_results: figure,
  page: figure,
  per_page: figure,
  next_page: z.string().nullable().catch(null),
});
const photoPageSchema = pageSchema.extend({ photos: resultsOf(photoSchema) });
const videoPageSchema = pageSchema.extend({ videos: resultsOf(videoSchema) });

/** Free photos and films. Every caller sets the pool's key before it asks. */
export class PexelsClient {
  private apiKey = '';

  setApiKey(key: string): void {
    this.apiKey = key;
  }

  getApiKey(): string {
    if (!this.apiKey) throw new Error(translateMain('assets.stockFailures.pexelsKeyMissing'));
    return this.apiKey;
  }

  async searchPhotos(search: PexelsSearch & { color?: string }): Promise<PexelsPhotoPage> {
    const { query, orientation, size, color } = search;
    return this.photos('search', { query, orientation, size, color, ...paging(search, 20) });
  }

  async searchVideos(search: PexelsSearch): Promise<PexelsVideoPage> {
    const { query, orientation, size } = search;
    return this.videos('videos/search', { query, orientation, size, ...paging(search, 15) });
  }

  async getCuratedPhotos(wish: PageWish = {}): Promise<PexelsPhotoPage> {
    return this.photos('curated', paging(wish, 30));
  }

  async getPopularVideos(wish: PageWish = {}): Promise<PexelsVideoPage> {
    return this.videos('videos/popular', paging(wish, 30));
  }

  /** Saves a found file below the project's assets; answers its absolute path. */
  downloadAndSave(
    address: string,
    projectId: string,
    fileName: string,
    kind: 'photo' | 'video',
  ): Promise<string> {
    return downloadToAssets(address, projectId, kind === 'photo' ? 'images' : 'videos', fileName);
  }

  private async photos(path: string, parameters: PageParameters): Promise<PexelsPhotoPage> {
    const page = readAnswer(photoPageSchema, await this.fetch(path, parameters));
    return { ...toPage(page), photos: page.photos.map(toPexelsPhoto) };
  }

  private async videos(path: string, parameters: PageParameters): Promise<PexelsVideoPage> {
    const page = readAnswer(videoPageSchema, await this.fetch(path, parameters));
    return { ...toPage(page), videos: page.videos.map(toPexelsVideo) };
  }

  /**
   * Answers the parsed JSON unchecked; photos and videos each apply their own schema to it.
   */
  private async fetch(path: string, parameters: PageParameters): Promise<unknown> {
    const { photosBaseUrl } = serviceConfig();
    // Leaves out whatever is falsy, as URLSearchParams would otherwise send the text "undefined".
    // With query "sea", no orientation and page 2, only query=sea and page=2 remain of these
    // three. An empty text or a 0 is dropped as well.
    const given = Object.entries(parameters).flatMap(([name, value]) =>
      value ? [[name, String(value)]] : [],
    );
    const response = await request(`${photosBaseUrl}${path}?${new URLSearchParams(given)}`, {
      headers: { Accept: 'application/json' },
      auth: { value: this.getApiKey(), origin: photosBaseUrl },
      within: ANSWER_MS,
    });
    if (!response.ok) throw await readFailure(response);
    return response.json();
  }
}

export const pexelsClient = new PexelsClient();

/**
 * The usual size applies only when none is given, and the cap applies to both: with a usual 20, no
 * wish gives 20 and a wish for 200 gives 80. There is no lower bound here; a perPage of 0 stays 0
 * and is then dropped by fetch.
 */
function paging({ page = 1, perPage }: PageWish, usual: number) {
  return { page, per_page: Math.min(perPage ?? usual, MOST_PER_PAGE) };
}

/**
 * Returns the error instead of throwing it, so that the throw stands in fetch. A refused key and a
 * spent quota get messages of their own; other statuses carry the first 200 characters of the
 * body.
 */
async function readFailure(response: Response): Promise<Error> {
  const body = await response.text().catch(() => '');
  if (response.status === 401) {
    return new Error(translateMain('assets.stockFailures.pexelsKeyRefused'));
  }
  if (response.status !== 429) {
    const refusal = { service: 'Pexels', status: response.status, reason: body.slice(0, 200) };
    return new Error(translateMain('assets.stockFailures.failed', refusal));
  }
  // The header holds seconds since 1970, while Date wants milliseconds. A missing header gives
  // Number(null), which is 0, and an unreadable one gives NaN; neither is above 0, so both lead to
  // the vague "later" text.
  const reset = Number(response.headers.get('x-ratelimit-reset'));
  const time =
    reset > 0 ? new Date(reset * 1000).toLocaleTimeString() : translateMain('assets.stockFailures.later');
  return new Error(translateMain('assets.stockFailures.tooOftenUntil', { time }));
}

function toPage(page: z.output<typeof pageSchema>) {
  return {
    totalResults: page.total_results,
    page: page.page,
    perPage: page.per_page,
    nextPage: page.next_page,
  };
}

function toPexelsPhoto(photo: z.output<typeof photoSchema>): PexelsPhoto {
  const { id, url, photographer, alt, width, height, src } = photo;
  return {
    id,
    url,
    photographer,
    photographerUrl: photo.photographer_url,
    alt,
    width,
    height,
    thumbnailUrl: src.medium,
    downloadUrl: src.original,
    avgColor: photo.avg_color,
  };
}

function toPexelsVideo(video: z.output<typeof videoSchema>): PexelsVideo {
  const { id, url, image, duration, width, height, user } = video;
  const { video_files: files, video_pictures: pictures } = video;
  // Prefers the first file marked hd, otherwise takes the first of any quality: for sd, hd, hd it
  // is the second. With no files the download address is empty, yet the video stays in the list.
  // The thumbnail likewise falls back from the first picture to the video's own image.
  const file = files.find(({ quality }) => quality === 'hd') ?? files[0];
  return {
    id,
    url,
    image,
    duration,
    width,
    height,
    thumbnailUrl: pictures[0]?.picture ?? image,
    downloadUrl: file?.link ?? '',
    user,
  };
}
