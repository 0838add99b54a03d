// What can be collected from each platform, and what a collector needs to know for it.

/** The modes of the platforms that have several, as agents may name them. */
export const COLLECT_MODES = {
  xhs: ['links', 'user-posted', 'search', 'collects', 'likes', 'album'],
  douyin: [
    'links',
    'user-posted',
    'user-likes',
    'user-collection',
    'user-collects',
    'search',
    'hot',
    'mix',
    'comments',
    'live',
  ],
  bilibili: ['links', 'user-posted', 'search', 'favorites', 'history'],
} as const;

type Mode<Platform extends keyof typeof COLLECT_MODES> = (typeof COLLECT_MODES)[Platform][number];

export interface XhsCollectRequest {
  mode: Mode<'xhs'>;
  linksText?: string;
  keyword?: string;
  searchFilters?: Record<string, string>;
  userId?: string;
  profileUrl?: string;
  albumId?: string;
  albumUrl?: string;
  limit?: number;
}

export interface DouyinCollectInput {
  mode: Mode<'douyin'>;
  linksText?: string;
  secUserId?: string;
  profileUrl?: string;
  keyword?: string;
  /** 1 finds videos alone. */
  searchChannel?: number | string;
  mixId?: string;
  mixUrl?: string;
  awemeId?: string;
  awemeUrl?: string;
  collectsId?: string;
  webRid?: string;
  liveUrl?: string;
  boardIndex?: number;
  limit?: number;
}

export interface KsCollectInput {
  mode: 'links';
  linksText?: string;
  limit?: number;
}

export interface BiliCollectInput {
  mode: Mode<'bilibili'>;
  linksText?: string;
  keyword?: string;
  /** The uploader's number, or the address of his page. */
  profileInput?: string;
  favoriteId?: string;
  limit?: number;
}

export interface ChannelsCollectInput {
  mode: 'links';
  linksText?: string;
  limit?: number;
}

export interface CollectRequests {
  xhs: XhsCollectRequest;
  douyin: DouyinCollectInput;
  channels: ChannelsCollectInput;
  kuaishou: KsCollectInput;
  bilibili: BiliCollectInput;
}
