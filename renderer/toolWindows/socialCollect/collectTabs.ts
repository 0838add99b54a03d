/*
 * Turns what the user typed into the collect request of a platform. Each platform has a list of
 * tabs; a tab names the inputs it shows, and its request function picks those strings out of the
 * one shared CollectInputs object and gives them the names that platform expects. The small
 * builders at the top make tabs of the same pattern, and the tables at the end put them in order.
 * Nothing here keeps state or sends anything: the caller runs request and adds the limit itself.
 */
import {
  type CollectRequests,
  DOUYIN_LIVE_HOST,
  SOCIAL_PLATFORMS,
  type SocialPlatform,
} from '../../../common/collectors';

/** What the user types. Tabs that ask for the same share the field. */
export interface CollectInputs {
  /**
   * A box of several lines in the links tabs, but the address of a single post in Douyin's
   * comments tab.
   */
  links: string;
  profile: string;
  keyword: string;
  album: string;
  mix: string;
  folder: string;
  live: string;
}

/**
 * In every tab below, the id is the same word as the mode its request sends. P ties request to the
 * platform, so a tab cannot return another platform's shape.
 */
export interface CollectTab<P extends SocialPlatform = SocialPlatform> {
  id: string;
  labelKey: string;
  fields: readonly { input: keyof CollectInputs; placeholderKey: string; hasLines?: true }[];
  hintKey?: string;
  /**
   * The limit is cut from the type because it is a setting of the tab, not something read from the
   * inputs.
   */
  request(inputs: CollectInputs): Omit<CollectRequests[P], 'limit'>;
  /** 50 by default. */
  limit?: number;
}

/**
 * Takes dotted names too: 'tabs.links' becomes 'socialCollect.tabs.links'.
 */
const text = (name: string) => `socialCollect.${name}`;
const field = (input: keyof CollectInputs, placeholder: string) => ({
  input,
  placeholderKey: text(placeholder),
});
/**
 * The literal type is needed: a plain true would widen to boolean, which the fields of CollectTab
 * do not accept.
 */
const lines = (placeholder: string) => ({ ...field('links', placeholder), hasLines: true as const });

/** An address, or an id: users paste both. */
const either = <Address extends string, Id extends string>(
  platform: SocialPlatform,
  input: string,
  address: Address,
  id: Id,
) =>
  ({ [input.includes(SOCIAL_PLATFORMS[platform].domain) ? address : id]: input }) as Partial<
    Record<Address | Id, string>
  >;

const ofXhsUser = (mode: 'user-posted' | 'collects' | 'likes', tab: string, hintKey?: string) =>
  ({
    id: mode,
    labelKey: text(tab),
    fields: [field('profile', 'xhsProfile')],
    hintKey,
    // Exactly one of the two keys is sent. Text with the platform's domain in it goes out as
    // profileUrl, anything else as userId, an empty string included.
    request: ({ profile }) => ({ mode, ...either('xhs', profile, 'profileUrl', 'userId') }),
  }) satisfies CollectTab<'xhs'>;

const ofDouyinUser = (mode: 'user-posted' | 'user-likes' | 'user-collection', tab: string) =>
  ({
    id: mode,
    labelKey: text(tab),
    // The star list is always the user's own.
    fields: mode === 'user-collection' ? [] : [field('profile', 'douyinProfile')],
    hintKey: text('douyinHint'),
    // The same choice as for xhs, but the id is called secUserId here.
    request: ({ profile }) => ({ mode, ...either('douyin', profile, 'profileUrl', 'secUserId') }),
  }) satisfies CollectTab<'douyin'>;

const ofBilibili = (
  mode: CollectRequests['bilibili']['mode'],
  tab: string,
  rest: Pick<CollectTab<'bilibili'>, 'fields' | 'hintKey'> & {
    /**
     * A tab without inputs leaves this out.
     */
    wish?(inputs: CollectInputs): Omit<CollectRequests['bilibili'], 'mode'>;
  },
): CollectTab<'bilibili'> => ({
  id: mode,
  labelKey: text(tab),
  fields: rest.fields,
  hintKey: rest.hintKey,
  // Spreading undefined adds nothing, so without a wish the request is the mode alone, as for
  // 'history'.
  request: (inputs) => ({ mode, ...rest.wish?.(inputs) }),
});

/** What can be collected from Bilibili, in the order of the tabs. */
export const BILIBILI_COLLECT_TABS = [
  ofBilibili('links', 'biliTabLinks', {
    fields: [lines('biliLinksPlaceholder')],
    wish: ({ links }) => ({ linksText: links }),
  }),
  ofBilibili('user-posted', 'biliTabUserPosted', {
    fields: [field('profile', 'biliProfilePlaceholder')],
    wish: ({ profile }) => ({ profileInput: profile }),
  }),
  ofBilibili('search', 'biliTabSearch', {
    fields: [field('keyword', 'biliSearchPlaceholder')],
    wish: ({ keyword }) => ({ keyword }),
  }),
  ofBilibili('favorites', 'biliTabFavorites', {
    fields: [field('folder', 'biliFavoritePlaceholder')],
    // A field left blank gives undefined, not an empty id: '  ' is trimmed to '' and then
    // replaced.
    wish: ({ folder }) => ({ favoriteId: folder.trim() || undefined }),
  }),
  ofBilibili('history', 'biliTabHistory', { fields: [], hintKey: text('biliHistoryHint') }),
];

const onlyLinks = (placeholder: string) => [
  {
    id: 'links',
    labelKey: text('tabs.links'),
    fields: [lines(placeholder)],
    // There is no contextual type inside this helper, so without the const assertion mode would
    // widen to string and no longer fit the table below.
    request: ({ links }: CollectInputs) => ({ mode: 'links' as const, linksText: links }),
  },
];

/** What can be collected from each platform, in the order of its tabs. */
export const COLLECT_TABS: { [P in SocialPlatform]: readonly CollectTab<P>[] } = {
  xhs: [
    {
      id: 'links',
      labelKey: text('tabs.links'),
      fields: [lines('xhsLinks')],
      request: ({ links }) => ({ mode: 'links', linksText: links }),
    },
    ofXhsUser('user-posted', 'tabs.profile'),
    {
      id: 'search',
      labelKey: text('tabs.search'),
      fields: [field('keyword', 'searchWords')],
      request: ({ keyword }) => ({ mode: 'search', keyword }),
    },
    ofXhsUser('collects', 'tabs.collects', text('xhsCollectsHint')),
    ofXhsUser('likes', 'tabs.likes', text('xhsLikesHint')),
    {
      id: 'album',
      labelKey: text('tabs.album'),
      fields: [field('album', 'xhsAlbum')],
      // Only the domain is looked at, so any address of the platform is passed on as albumUrl.
      request: ({ album }) => ({ mode: 'album', ...either('xhs', album, 'albumUrl', 'albumId') }),
    },
  ],
  douyin: [
    {
      id: 'links',
      labelKey: text('tabs.links'),
      fields: [lines('douyinLinks')],
      request: ({ links }) => ({ mode: 'links', linksText: links }),
    },
    ofDouyinUser('user-posted', 'tabs.posted'),
    ofDouyinUser('user-likes', 'tabs.liked'),
    ofDouyinUser('user-collection', 'tabs.starred'),
    {
      id: 'user-collects',
      labelKey: text('tabs.folders'),
      fields: [field('folder', 'douyinFolder')],
      // An empty string spreads to no keys, so collectsId is then absent and only the mode is
      // sent.
      request: ({ folder }) => ({ mode: 'user-collects', ...(folder && { collectsId: folder }) }),
    },
    {
      id: 'search',
      labelKey: text('tabs.search'),
      fields: [field('keyword', 'searchWords')],
      request: ({ keyword }) => ({ mode: 'search', keyword }),
    },
    {
      id: 'hot',
      labelKey: text('tabs.hot'),
      fields: [],
      hintKey: text('douyinHotHint'),
      request: () => ({ mode: 'hot' }),
    },
    {
      id: 'mix',
      labelKey: text('tabs.mix'),
      fields: [field('mix', 'douyinMix')],
      // Up to two keys besides the mode: a platform address with '/video/' in it is sent both as
      // mixUrl and as awemeUrl, while a bare id is sent as mixId alone.
      request: ({ mix }) => ({
        mode: 'mix',
        ...either('douyin', mix, 'mixUrl', 'mixId'),
        ...(mix.includes('/video/') && { awemeUrl: mix }),
      }),
    },
    {
      id: 'comments',
      labelKey: text('tabs.comments'),
      fields: [field('links', 'douyinPost')],
      limit: 1,
      // Reads the input of the links tab, so an address typed there shows up here. It is one
      // address and not a list, hence the trim and the limit of 1.
      request: ({ links }) => ({ mode: 'comments', awemeUrl: links.trim() }),
    },
    {
      id: 'live',
      labelKey: text('tabs.live'),
      fields: [field('live', 'douyinLive')],
      limit: 1,
      // liveUrl is set in either case. Without the live host the same text is also taken for a
      // room id: '12345' gives liveUrl '12345' and webRid '12345'.
      request: ({ live }) => ({
        mode: 'live',
        liveUrl: live,
        ...(!live.includes(DOUYIN_LIVE_HOST) && { webRid: live }),
      }),
    },
  ],
  channels: onlyLinks('channelsLinksPlaceholder'),
  kuaishou: onlyLinks('kuaishouLinksPlaceholder'),
  bilibili: BILIBILI_COLLECT_TABS,
};
