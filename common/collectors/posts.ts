/** A file that belongs to a post. */
export interface CollectMediaItem {
  type: 'video' | 'image' | 'cover';
  url: string;
  rawUrl: string;
  index?: number;
}

export interface XhsNote {
  noteId: string;
  /** Without it the platform shows the note to nobody who comes by its address. */
  xsecToken?: string;
  title: string;
  author: string;
  coverUrl?: string;
  detailUrl: string;
  noteType: 'video' | 'image' | 'unknown';
  publishedAt?: string;
}

export interface DouyinItem {
  awemeId: string;
  secUserId?: string;
  mixId?: string;
  title: string;
  author: string;
  coverUrl?: string;
  detailUrl: string;
  contentType?: 'video' | 'image' | 'slides';
  /** Of a live room. */
  webRid?: string;
}

export interface ChannelsItem {
  exportId: string;
  title: string;
  author: string;
  coverUrl?: string;
  detailUrl: string;
  videoUrl: string;
  /** "2026-05-01" */
  publishedAt?: string;
}

export interface KsPhotoPreview {
  photoId: string;
  title: string;
  author: string;
  authorId?: string;
  coverUrl?: string;
  detailUrl: string;
  photoType: 'video' | 'atlas' | 'unknown';
  publishedAt?: string;
}

export interface KsCollectedItem {
  preview: KsPhotoPreview;
  media: CollectMediaItem[];
}

/** A part of a video: each can be downloaded by itself. */
export interface BiliPageItem {
  bvid: string;
  cid: number;
  /** From 1. */
  page: number;
  partTitle: string;
  title: string;
  author: string;
  authorMid?: number;
  publishedAt?: string;
  coverUrl?: string;
  detailUrl: string;
  /** "<bvid>_p<page>" */
  key: string;
}

/** What each platform's collector hands out, and takes back to download. */
export interface SocialPosts {
  xhs: XhsNote;
  douyin: DouyinItem;
  channels: ChannelsItem;
  kuaishou: KsCollectedItem;
  bilibili: BiliPageItem;
}
