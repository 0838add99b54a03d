/*
 * Offers the Pexels searches and feeds as plain functions without a client object. Each builds its
 * parameters, hands them to ask and maps the raw page to the program's own shape. The key is no
 * concern of the caller: ask obtains it from chooseMediaKey for every request, and that function
 * remembers its choice for the life of the process.
 */
import type { PexelsPhoto, PexelsPhotoPage, PexelsVideo, PexelsVideoPage } from '../../common/stock';
import { request, serviceConfig } from '../remote';
import { chooseMediaKey } from './chooseMediaKey';

const ANSWER_MS = 10_000;
const MOST_PER_PAGE = 80;

interface PageWish {
  page?: number;
  perPage?: number;
}

export interface PexelsSearch extends PageWish {
  query: string;
  orientation?: string;
  size?: string;
}

/** What the service sends; other fields are not read. */
interface PageData {
  total_results: number;
  page: number;
  per_page: number;
  next_page?: string;
  photos?: PhotoData[];
  videos?: VideoData[];
}

interface PhotoData extends Pick<PexelsPhoto, 'id' | 'url' | 'photographer' | 'alt' | 'width' | 'height'> {
  photographer_url: string;
  src: { medium: string; original: string };
  avg_color: string;
}

/**
 * Both lists may be absent; toVideo then falls back to the image and to an empty download address.
 */
interface VideoData
  extends Pick<PexelsVideo, 'id' | 'url' | 'image' | 'duration' | 'width' | 'height' | 'user'> {
  video_pictures?: { picture: string }[];
  video_files?: { quality: string; link: string }[];
}

export async function searchPhotos(search: PexelsSearch & { color?: string }): Promise<PexelsPhotoPage> {
  const { query, orientation, size, color } = search;
  return toPhotoPage(await ask('search', { query, orientation, size, color, ...paging(search, 20) }));
}

export async function searchVideos(search: PexelsSearch): Promise<PexelsVideoPage> {
  const { query, orientation, size } = search;
  return toVideoPage(await ask('videos/search', { query, orientation, size, ...paging(search, 15) }));
}

export async function getCuratedPhotos(wish: PageWish): Promise<PexelsPhotoPage> {
  return toPhotoPage(await ask('curated', paging(wish, 30)));
}

export async function getPopularVideos(wish: PageWish): Promise<PexelsVideoPage> {
  return toVideoPage(await ask('videos/popular', paging(wish, 30)));
}

/**
 * A given perPage beats the usual size, but neither passes the cap: with a usual 15, no wish gives
 * 15 and a wish for 100 gives 80. The page counts from 1.
 */
function paging({ page = 1, perPage }: PageWish, usual: number) {
  return { page, per_page: Math.min(perPage ?? usual, MOST_PER_PAGE) };
}

async function ask(path: string, search: Record<string, string | number | undefined>): Promise<PageData> {
  // Comes first, so an empty pool or a failed lookup rejects before Pexels is asked.
  const key = await chooseMediaKey('pexels');
  const { photosBaseUrl } = serviceConfig();
  // Drops unset filters, which would otherwise travel as the text "undefined". The test is for
  // falsy values, so an empty text or a 0 is left out too.
  const given = Object.entries(search).flatMap(([name, value]) => (value ? [[name, String(value)]] : []));
  const response = await request(`${photosBaseUrl}${path}?${new URLSearchParams(given)}`, {
    headers: { Accept: 'application/json' },
    auth: { value: key, origin: photosBaseUrl },
    within: ANSWER_MS,
  });
  if (!response.ok) throw await readFailure(response);
  return response.json();
}

/**
 * Builds the error for ask to throw. An unreadable body counts as empty, so the status alone still
 * gives a message.
 */
async function readFailure(response: Response): Promise<Error> {
  const body = await response.text().catch(() => '');
  if (response.status === 401) return new Error('Pexels API Key 无效。请在设置中检查。');
  if (response.status !== 429) {
    return new Error(`Pexels API 请求失败 (${response.status}): ${body.slice(0, 200)}`);
  }
  // Seconds since 1970, turned into milliseconds for Date. Without the header the value is 0, and
  // with an unreadable one NaN; both fail the comparison and give the vague wording in place of a
  // clock time.
  const reset = Number(response.headers.get('x-ratelimit-reset'));
  const time = reset > 0 ? new Date(reset * 1000).toLocaleTimeString() : '稍后';
  return new Error(`搜索过于频繁，请稍后再试（配额将在 ${time} 恢复）`);
}

/**
 * An absent next_page becomes null, so the last page has a definite value to test for.
 */
function toPage(page: PageData) {
  return {
    totalResults: page.total_results,
    page: page.page,
    perPage: page.per_page,
    nextPage: page.next_page ?? null,
  };
}

/**
 * A page without a photos field becomes an empty list instead of an error.
 */
function toPhotoPage(page: PageData): PexelsPhotoPage {
  return { ...toPage(page), photos: (page.photos ?? []).map(toPhoto) };
}

function toVideoPage(page: PageData): PexelsVideoPage {
  return { ...toPage(page), videos: (page.videos ?? []).map(toVideo) };
}

function toPhoto(photo: PhotoData): PexelsPhoto {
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

function toVideo(video: VideoData): PexelsVideo {
  const { id, url, image, duration, width, height, user } = video;
  const files = video.video_files ?? [];
  // The first hd file wins, else the first file of any quality; without files the result is
  // undefined and the address below becomes empty.
  const file = files.find(({ quality }) => quality === 'hd') ?? files[0];
  return {
    id,
    url,
    image,
    duration,
    width,
    height,
    thumbnailUrl: video.video_pictures?.[0]?.picture ?? image,
    downloadUrl: file?.link ?? '',
    user: { name: user.name, url: user.url },
  };
}
