/*
 * Turns what the user typed or pasted into video ids, page addresses and parameters for the list
 * scripts, without any request of its own. For a list, the page from buildBiliPageUrl is opened
 * first, and the script named for the same mode then gets buildListScriptParams. Both work from
 * the same input, so a new mode needs its place in the script table and in both switches.
 */
import { type BiliCollectInput, SOCIAL_PLATFORMS } from '../../../common/collectors';
import { failureText } from '../failureText';
import { idIn } from '../reading';

const { home } = SOCIAL_PLATFORMS.bilibili;
const SEARCH = 'https://search.bilibili.com/';
const SPACE = 'https://space.bilibili.com/';
const MOST_ROWS = 50;
const MOST_HISTORY_ROWS = 30;

export type BiliVideoRef = { bvid: string } | { aid: number };

export const BILI_LIST_SCRIPTS: Partial<Record<BiliCollectInput['mode'], string>> = {
  search: 'bilibili_search.js',
  'user-posted': 'bilibili_user_videos.js',
  favorites: 'bilibili_favorite.js',
  history: 'bilibili_history.js',
};

/** The videos that a text names, by either of the two forms of their ids. */
export function extractBiliVideoRefs(text = ''): BiliVideoRef[] {
  // The patterns overlap, and the set keeps an id once that both of them find.
  const find = (...patterns: RegExp[]) =>
    new Set(patterns.flatMap((pattern) => [...text.matchAll(pattern)].map(([, id]) => id as string)));
  // Capitals count in all but the first two signs.
  const bvids = find(/\/video\/bv([a-z\d]{10})/gi, /\bbv([a-z\d]{10})\b/gi);
  // Compared as numbers afterwards, so av0123 and av123 are one video, and av0 is dropped.
  const aids = find(/\/video\/av(\d+)/gi, /\bav(\d+)\b/gi);
  return [
    ...[...bvids].map((id) => ({ bvid: `BV${id}` })),
    ...[...new Set([...aids].map(Number))].filter((aid) => aid > 0).map((aid) => ({ aid })),
  ];
}

export function videoPage(bvid: string, page = 1): string {
  return `${home}video/${bvid}${page > 1 ? `?p=${page}` : ''}`;
}

/** The uploader's number. */
export function midOf({ profileInput }: BiliCollectInput): string {
  const mid = idIn(/space\.bilibili\.com\/(\d+)/i, profileInput);
  // Anything but digits becomes empty, which callers take as no uploader found.
  return /^\d+$/.test(mid) ? mid : '';
}

/** The page that shows the list; the front page where nothing was named. */
export function buildBiliPageUrl(input: BiliCollectInput): string {
  const keyword = input.keyword?.trim() ?? '';
  const mid = midOf(input);
  switch (input.mode) {
    case 'search':
      return keyword ? `${SEARCH}video?keyword=${encodeURIComponent(keyword)}` : home;
    case 'user-posted':
      return mid ? `${SPACE}${mid}/video` : home;
    case 'favorites':
      return `${home}account/fav`;
    case 'history':
      return `${home}account/history`;
    default:
      return home;
  }
}

/** `rows` are still wanted, from this page of the list on. */
export function buildListScriptParams(input: BiliCollectInput, page: number, rows: number): object {
  // With 80 rows wanted, one request asks for 50, and the caller comes back for the rest.
  const limit = Math.min(rows, MOST_ROWS);
  switch (input.mode) {
    case 'search': {
      const keyword = input.keyword?.trim();
      // Fails here although the page address has a fallback, because a search without words has
      // nothing to ask for.
      if (!keyword) throw new Error(failureText('keyword'));
      return { keyword, page, limit, type: 'video' };
    }
    case 'user-posted': {
      const uid = midOf(input);
      if (!uid) throw new Error(failureText('mid'));
      return { uid, page, limit };
    }
    case 'history':
      // No page number goes along, so the caller asks only once.
      return { limit: Math.min(rows, MOST_HISTORY_ROWS) };
    default: {
      // A blank id and one that is not a number both become 0.
      const fid = Number(input.favoriteId?.trim() || 0);
      return { fid: Number.isFinite(fid) ? fid : 0, page, limit };
    }
  }
}
