/*
 * Turns what a user typed or pasted about Douyin into post ids, page addresses and script
 * parameters. The mode of the input drives two switches that belong together: one picks the page
 * to open, the other the parameters for the script that the table names for that mode. Both read
 * user ids through the same helper, so page and script mean the same user. Nothing is fetched here
 * and no state is kept.
 */
import {
  DOUYIN_LIVE_HOST,
  DOUYIN_LIVE_ROOM,
  type DouyinCollectInput,
  SOCIAL_PLATFORMS,
} from '../../../common/collectors';
import { idIn } from '../reading';

const { home } = SOCIAL_PLATFORMS.douyin;

/**
 * The last pattern also finds an id that stands alone, so an id inside a link can match twice. The
 * g flag is required, since matchAll throws without it.
 */
const AWEME_IDS = [
  /douyin\.com\/(?:video|note|slides)\/(\d{19})/gi,
  /iesdouyin\.com\/share\/(?:video|note|slides)\/(\d{19})/gi,
  // A post that is shown over a search, a channel or the front page.
  /modal_id=(\d{19})/gi,
  /\b(\d{19})\b/g,
];

/** The posts that a text names, each once. */
export function extractAwemeIds(text = ''): string[] {
  // The Set folds repeats: a video link matches its own pattern and the bare one, yet gives one
  // id. Ids come grouped by pattern, not in the order of the text.
  return [...new Set(AWEME_IDS.flatMap((ids) => [...text.matchAll(ids)].map(([, id]) => id as string)))];
}

const secUserIdOf = ({ secUserId, profileUrl }: DouyinCollectInput): string =>
  idIn(/\/user\/([\w-]+)/i, secUserId, profileUrl);

export const mixIdOf = ({ mixId, mixUrl }: DouyinCollectInput): string =>
  idIn(/\/collection\/(\d{19})/i, mixId, mixUrl);

export const webRidOf = ({ webRid, liveUrl }: DouyinCollectInput): string =>
  idIn(DOUYIN_LIVE_ROOM, webRid, liveUrl);

export function postPage(awemeId: string): string {
  return `${home}video/${awemeId}`;
}

/** Whether an address names something that can be collected. */
export function isDouyinPage(address: string): boolean {
  const isUserOrMix = /\/(user\/[\w-]+|collection\/\d{19})/i.test(address);
  return isUserOrMix || DOUYIN_LIVE_ROOM.test(address) || extractAwemeIds(address).length > 0;
}

/** The page that shows what is collected; the front page where nothing was named. */
export function buildDouyinPageUrl(input: DouyinCollectInput): string {
  const { mode, keyword = '', searchChannel } = input;
  // An empty id leads to the front page instead of a path that ends in nothing.
  const page = (path: string, id: string, query = '') =>
    id ? `${home}${path}/${encodeURIComponent(id)}${query}` : home;
  switch (mode) {
    case 'search':
      return page(
        'root/search',
        keyword.trim(),
        `?type=${Number(searchChannel) === 1 ? 'video' : 'general'}`,
      );
    case 'user-posted':
      return page('user', secUserIdOf(input));
    case 'user-likes':
      return page('user', secUserIdOf(input), '?showTab=like');
    case 'user-collection':
    case 'user-collects':
      return `${home}user/self?showTab=favorite_collection`;
    case 'hot':
      return `${home}discover`;
    case 'mix':
      return page('collection', mixIdOf(input));
    case 'live':
      // Live rooms have their own host and skip the fallback to the front page.
      return `https://${DOUYIN_LIVE_HOST}/${encodeURIComponent(webRidOf(input))}`;
    default:
      return home;
  }
}

/**
 * The modes mix and live have no entry, so a lookup for them gives undefined.
 */
export const DOUYIN_LIST_SCRIPTS: Partial<Record<DouyinCollectInput['mode'], string>> = {
  'user-posted': 'douyin_www_user_posted.js',
  'user-likes': 'douyin_www_user_likes.js',
  'user-collection': 'douyin_www_user_collection.js',
  'user-collects': 'douyin_www_user_collects_list.js',
  search: 'douyin_www_search.js',
  hot: 'douyin_www_hot_list.js',
};

export function buildDouyinListParams(input: DouyinCollectInput): object {
  const { mode, limit, keyword = '', searchChannel = 0, boardIndex = 0, collectsId } = input;
  switch (mode) {
    case 'search':
      return { keyword, channel: searchChannel, limit: limit ?? 30 };
    case 'hot':
      return { board_index: boardIndex };
    case 'user-collection':
      return { limit: limit ?? 50 };
    case 'user-collects':
      // The default limit is 50 with collectsId and 20 without it; a given 0 is kept, as ??
      // replaces only null and undefined.
      return collectsId ? { collects_id: collectsId, limit: limit ?? 50 } : { limit: limit ?? 20 };
    default:
      return { sec_user_id: secUserIdOf(input), limit: limit ?? 50 };
  }
}
