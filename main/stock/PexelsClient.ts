import type { PexelsPhoto, PexelsPhotoPage, PexelsVideo, PexelsVideoPage } from '../../common/stock';
import { request, serviceConfig } from '../remote';
import { downloadToAssets } from './downloadToAssets';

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

interface VideoData
  extends Pick<PexelsVideo, 'id' | 'url' | 'image' | 'duration' | 'width' | 'height' | 'user'> {
  video_pictures?: { picture: string }[];
  video_files?: { quality: string; link: string }[];
}

/** Free photos and films. Every caller sets the pool's key before it asks. */
export class PexelsClient {
  private apiKey = '';

  setApiKey(key: string): void {
    this.apiKey = key;
  }

  getApiKey(): string {
    if (!this.apiKey) throw new Error('Pexels API Key 未配置。请在设置中添加。');
    return this.apiKey;
  }

  async searchPhotos(search: PexelsSearch & { color?: string }): Promise<PexelsPhotoPage> {
    const { query, orientation, size, color } = search;
    return toPhotoPage(
      await this.fetch('search', { query, orientation, size, color, ...paging(search, 20) }),
    );
  }

  async searchVideos(search: PexelsSearch): Promise<PexelsVideoPage> {
    const { query, orientation, size } = search;
    return toVideoPage(
      await this.fetch('videos/search', { query, orientation, size, ...paging(search, 15) }),
    );
  }

  async getCuratedPhotos(wish: PageWish = {}): Promise<PexelsPhotoPage> {
    return toPhotoPage(await this.fetch('curated', paging(wish, 30)));
  }

  async getPopularVideos(wish: PageWish = {}): Promise<PexelsVideoPage> {
    return toVideoPage(await this.fetch('videos/popular', paging(wish, 30)));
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

  private async fetch(
    path: string,
    parameters: Record<string, string | number | undefined>,
  ): Promise<PageData> {
    const { photosBaseUrl } = serviceConfig();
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

function paging({ page = 1, perPage }: PageWish, usual: number) {
  return { page, per_page: Math.min(perPage ?? usual, MOST_PER_PAGE) };
}

async function readFailure(response: Response): Promise<Error> {
  const body = await response.text().catch(() => '');
  if (response.status === 401) return new Error('Pexels API Key 无效。请在设置中检查。');
  if (response.status !== 429) {
    return new Error(`Pexels API 请求失败 (${response.status}): ${body.slice(0, 200)}`);
  }
  const reset = Number(response.headers.get('x-ratelimit-reset'));
  const time = reset > 0 ? new Date(reset * 1000).toLocaleTimeString() : '稍后';
  return new Error(`搜索过于频繁，请稍后再试（配额将在 ${time} 恢复）`);
}

function toPage(page: PageData) {
  return {
    totalResults: page.total_results,
    page: page.page,
    perPage: page.per_page,
    nextPage: page.next_page ?? null,
  };
}

function toPhotoPage(page: PageData): PexelsPhotoPage {
  return { ...toPage(page), photos: (page.photos ?? []).map(toPexelsPhoto) };
}

function toVideoPage(page: PageData): PexelsVideoPage {
  return { ...toPage(page), videos: (page.videos ?? []).map(toPexelsVideo) };
}

export function toPexelsPhoto(photo: PhotoData): PexelsPhoto {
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

export function toPexelsVideo(video: VideoData): PexelsVideo {
  const { id, url, image, duration, width, height, user } = video;
  const files = video.video_files ?? [];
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
