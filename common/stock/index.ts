/** A photo of the stock service, which asks that its photographer be named. */
export interface PexelsPhoto {
  id: number;
  /** Its page. */
  url: string;
  photographer: string;
  photographerUrl: string;
  alt: string;
  width: number;
  height: number;
  thumbnailUrl: string;
  downloadUrl: string;
  /** "#808080", to show before the picture has come. */
  avgColor: string;
}

export interface PexelsVideo {
  id: number;
  url: string;
  image: string;
  /** Seconds. */
  duration: number;
  width: number;
  height: number;
  thumbnailUrl: string;
  /** Empty when the service offers no file. */
  downloadUrl: string;
  user: { name: string; url: string };
}

interface PexelsPage {
  totalResults: number;
  page: number;
  perPage: number;
  /** Null on the last page. */
  nextPage: string | null;
}
export type PexelsPhotoPage = PexelsPage & { photos: PexelsPhoto[] };
export type PexelsVideoPage = PexelsPage & { videos: PexelsVideo[] };

export interface GiphyGif {
  id: string;
  title: string;
  url: string;
  width: number;
  height: number;
  thumbnailUrl: string;
  downloadUrl: string;
}

export interface GiphySearchResult {
  gifs: GiphyGif[];
  offset: number;
  limit: number;
  totalCount: number;
}

/** Which items lie in the project now, and why the others do not; both in the order of the request. */
export interface StockImportResult<Id = string> {
  imported: { id: Id; fileName: string; path: string }[];
  failed: { id: Id; fileName: string; error: string }[];
}
