/*
 * Maps the posts of each platform to the one shape a card shows. The platforms name their ids
 * differently, and a post without a title shows an id instead.
 */
import type { SocialPlatform, SocialPosts } from '../../../common/collectors';
import { t } from '../../language';

/** A post as its card shows it. */
export interface SocialPreviewItem {
  id: string;
  title: string;
  meta?: string;
  coverUrl?: string;
}

/** Leaves out what nobody has said. */
const joined = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join(' · ');

/**
 * The empty string is falsy, so an unknown kind is never translated and joined drops it.
 */
const KINDS = { video: 'socialCollect.mediaTypeVideo', atlas: 'socialCollect.mediaTypeGallery', unknown: '' };

export const toPreview: { [P in SocialPlatform]: (post: SocialPosts[P]) => SocialPreviewItem } = {
  xhs: ({ noteId: id, title, author: meta, coverUrl }) => ({ id, title: title || id, meta, coverUrl }),
  douyin: ({ awemeId: id, title, author: meta, coverUrl }) => ({ id, title: title || id, meta, coverUrl }),
  channels: ({ exportId: id, title, author: meta, coverUrl }) => ({ id, title: title || id, meta, coverUrl }),
  kuaishou: ({ preview: { photoId: id, title, author, coverUrl, photoType } }) => ({
    id,
    title: title || id,
    meta: joined(author, KINDS[photoType] && t(KINDS[photoType])),
    coverUrl,
  }),
  // Page 2 titled 'Intro' gives 'author · P2 · Intro'; titled 'P2' it gives 'author · P2', not the
  // same label twice.
  bilibili: ({ key: id, bvid, title, author, page, partTitle, coverUrl }) => ({
    id,
    title: title || bvid,
    meta: joined(author, `P${page}`, partTitle !== `P${page}` && partTitle),
    coverUrl,
  }),
};
