/*
 * Imitates two stock services, one for photos and films and one for GIFs. Both check their key,
 * invent numbered items up to total and cut out the part that was asked for. The pictures and
 * clips are placed in the files double while an answer is being built, and the answer carries the
 * addresses that this returns. Changing total between requests changes what the next search finds.
 */
import type { FilesDouble } from './files';
import { type Answer, Double, type RecordedRequest } from './kit';
import { clip, picture } from './media';

/** Stock photos and films. The key stands alone in the header, without a scheme word. */
export class PhotosDouble extends Double {
  readonly key = 'photos-double-key-0001';
  /** How many items a search finds. */
  total = 45;

  constructor(private readonly files: FilesDouble) {
    super('photos');
    this.secrets.push({ name: 'photos key', value: this.key });
    for (const path of ['search', 'curated'])
      this.route('GET', `/v1/${path}`, (request) => this.page(request, 'photos'));
    for (const path of ['search', 'popular']) {
      this.route('GET', `/v1/videos/${path}`, (request) => this.page(request, 'videos'));
    }
  }

  /**
   * The search words are not looked at: the same page has the same ids for any query, and popular
   * or curated lists equal a search.
   */
  private async page(request: RecordedRequest, kind: 'photos' | 'videos'): Promise<Answer> {
    if (request.headers.authorization !== this.key) return { status: 401, json: { error: 'Unauthorized' } };
    const [page, perPage] = [Number(request.query.page ?? 1), Number(request.query.per_page ?? 15)];
    // Pages count from 1. Page 2 with 15 a page cuts from index 15 up to 30, which gives ids 16 to
    // 30; a page past the end is empty.
    const ids = Array.from({ length: this.total }, (_, index) => index + 1).slice(
      (page - 1) * perPage,
      page * perPage,
    );
    const items = await Promise.all(ids.map((id) => (kind === 'photos' ? this.photo(id) : this.video(id))));
    // The last page has no next_page, which tells a reader to stop. With 45 items and 15 a page,
    // page 3 compares 45 < 45 and leaves it out.
    const next =
      page * perPage < this.total ? { next_page: `${this.url}${request.path}?page=${page + 1}` } : {};
    return { json: { total_results: this.total, page, per_page: perPage, [kind]: items, ...next } };
  }

  /**
   * The picture bears its number, so results can be told apart by eye. Both sizes lead to the same
   * file.
   */
  private async photo(id: number): Promise<object> {
    const address = this.files.put(`/stock/photo-${id}.png`, await picture('160x120', `photo ${id}`));
    return {
      id,
      url: `${this.url}/photo/${id}`,
      photographer: 'Li Wei',
      photographer_url: `${this.url}/@li`,
      alt: `Photo ${id}`,
      width: 160,
      height: 120,
      src: { medium: address, original: address },
      avg_color: '#808080',
    };
  }

  /**
   * The still differs for each id, while the film behind every link is the same clip.
   */
  private async video(id: number): Promise<object> {
    const still = this.files.put(`/stock/video-${id}.png`, await picture('160x90', `video ${id}`));
    const link = this.files.put(`/stock/video-${id}.mp4`, clip);
    return {
      id,
      url: `${this.url}/video/${id}`,
      image: still,
      duration: 2,
      width: 160,
      height: 90,
      video_pictures: [{ id: 1, picture: still, nr: 0 }],
      video_files: [{ id: 1, quality: 'hd', file_type: 'video/mp4', width: 160, height: 90, link }],
      user: { id: 1, name: 'Li Wei', url: `${this.url}/@li` },
    };
  }
}

/** Animated pictures. The key travels in the query. */
export class GifsDouble extends Double {
  readonly key = 'gifs-double-key-0001';
  total = 60;

  constructor(private readonly files: FilesDouble) {
    super('gifs');
    this.secrets.push({ name: 'gifs key', value: this.key });
    for (const path of ['search', 'trending'])
      this.route('GET', `/v1/gifs/${path}`, (request) => this.page(request));
  }

  /**
   * Counts by offset from 0 rather than by page. With a total of 60, offset 50 and limit 25 give
   * the ten items gif51 to gif60, and count is 10.
   */
  private page({ query }: RecordedRequest): Answer {
    if (query.api_key !== this.key)
      return { status: 401, json: { meta: { status: 401, msg: 'Unauthorized' } } };
    const [offset, limit] = [Number(query.offset ?? 0), Number(query.limit ?? 25)];
    const data = Array.from({ length: this.total }, (_, index) => this.gif(index + 1)).slice(
      offset,
      offset + limit,
    );
    return {
      json: {
        data,
        pagination: { total_count: this.total, count: data.length, offset },
        meta: { status: 200 },
      },
    };
  }

  private gif(id: number): object {
    // The smallest GIF there is: one point.
    const bytes = Buffer.from('R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==', 'base64');
    // Width and height are strings here, unlike the numbers that the photos double gives.
    const rendition = {
      url: this.files.put(`/stock/${id}.gif`, bytes, 'image/gif'),
      width: '1',
      height: '1',
    };
    const images = { fixed_height: rendition, downsized: rendition, original: rendition };
    return { id: `gif${id}`, title: `GIF ${id}`, url: `${this.url}/gifs/${id}`, images };
  }
}
