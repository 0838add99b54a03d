/*
 * Types the requests that search Pexels and Giphy and import what was found into a project. An
 * import does not go by id alone: each item brings its own download address and file name. Pexels
 * is paged by page number, Giphy by offset.
 */
import type {
  GiphySearchResult,
  PexelsPhotoPage,
  PexelsVideoPage,
  StockImportResult,
} from '../../common/stock';
import type { IpcResult } from '../envelope';

type Orientation = 'landscape' | 'portrait' | 'square';
type Size = 'large' | 'medium' | 'small';

interface GifPageWish {
  offset?: number;
  /** At most 50. */
  limit?: number;
  rating?: string;
}

/** Free photos, films and GIFs. Searches answer the page itself; a failed one rejects the request. */
export interface StockRequests {
  'pexels:search': {
    ask: {
      type: 'photo' | 'video';
      query: string;
      orientation?: Orientation;
      size?: Size;
      /** Photos only. */
      color?: string;
      page?: number;
      perPage?: number;
    };
    /**
     * Not tied to `type` of the question: asking for 'video' still gives the union, which the
     * caller has to narrow.
     */
    answer: PexelsPhotoPage | PexelsVideoPage;
  };
  /** What is popular at the moment. */
  'pexels:feed': {
    ask: { type: 'photo' | 'video'; page?: number; perPage?: number };
    answer: PexelsPhotoPage | PexelsVideoPage;
  };
  'pexels:import': {
    ask: {
      projectId: string;
      items: {
        id: string | number;
        type: 'photo' | 'video';
        downloadUrl: string;
        fileName: string;
        photographer?: string;
      }[];
    };
    /**
     * Ids may be numbers here, so the result type is widened to match; Giphy's are strings and
     * take its default.
     */
    answer: IpcResult<StockImportResult<string | number>>;
  };
  'giphy:search': { ask: GifPageWish & { query: string }; answer: GiphySearchResult };
  'giphy:trending': { ask: GifPageWish; answer: GiphySearchResult };
  'giphy:import': {
    ask: { projectId: string; items: { id: string; downloadUrl: string; fileName: string }[] };
    answer: IpcResult<StockImportResult>;
  };
}
