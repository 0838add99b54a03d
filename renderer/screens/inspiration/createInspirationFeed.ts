import { createStore } from 'zustand/vanilla';
import { type AnswerOf, type AskOf, type IpcResult, ipcFail } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import {
  type EntryQuery,
  type InspirationCategory,
  type InspirationEntry,
  type InspirationFeed,
  SIGNED_OUT,
} from '../../../common/feeds';
import { latestOnly } from '../../stores';
import { DEFAULT_TIME_RANGE, type TimeRange, timeRangeToQuery } from './timeRanges';

export interface InspirationFilter {
  timeRange: TimeRange;
  categoryId?: number;
  feedId?: number;
  starred?: true;
  search?: string;
}
/** A field that is there replaces the one before; without a value it clears it. */
export type FilterChange = Partial<InspirationFilter>;

/** What is added without a category goes here. */
export const ALL_CATEGORY_TITLE = 'All';
const INSPIRATION_PAGE_SIZE = 20;
const PREVIEW_SIZE = 15;

interface Facts {
  entries: InspirationEntry[];
  categories: InspirationCategory[];
  feeds: InspirationFeed[];
  /** How many articles fit, advertisements included. */
  total: number;
  /** The first page is on its way. */
  loading: boolean;
  /** A further one is. */
  loadingMore: boolean;
  /** Why the last page has not come. */
  error: string | null;
  /** Only signing in mends it. */
  isSignedOut: boolean;
  filter: InspirationFilter;
  viewMode: 'grid' | 'list';
  hasMore: boolean;
  showAds: boolean;
  /** Advertisements left out of the pages loaded so far. */
  filteredCount: number;
  /** There were too many of them to fill the last page. */
  backfillCapped: boolean;
}

const INITIAL: Facts = {
  entries: [],
  categories: [],
  feeds: [],
  total: 0,
  loading: false,
  loadingMore: false,
  error: null,
  isSignedOut: false,
  filter: { timeRange: DEFAULT_TIME_RANGE },
  viewMode: 'grid',
  hasMore: true,
  showAds: false,
  filteredCount: 0,
  backfillCapped: false,
};

type FeedChange = Omit<AskOf<'inspiration:updateFeed'>, 'id'>;

/** The articles of the user's feeds, page by page, and what can be done with the feeds. It lives as long as its page. */
export function createInspirationFeed() {
  const [beginPage, beginCategories, beginFeeds] = [latestOnly(), latestOnly(), latestOnly()];
  /** In the server's list, which counts advertisements too. */
  let nextOffset = 0;

  return createStore<Facts & Verbs>()((set, get) => {
    const bridge = appBridge.inspiration;

    function changeEntries(isMeant: (entry: InspirationEntry) => boolean, change: Partial<InspirationEntry>) {
      set(({ entries }) => ({
        entries: entries.map((entry) => (isMeant(entry) ? { ...entry, ...change } : entry)),
      }));
    }

    /** Does what else a success asks for before the answer goes back. */
    async function then<Answer extends IpcResult<unknown>>(request: Promise<Answer>, next: () => unknown) {
      const answer = await request;
      if (answer.success) await next();
      return answer;
    }

    /** When the list is that of a source which has just changed. */
    function reloadIfShown({ categoryId, feedId }: FilterChange, change?: FilterChange): void {
      const { filter, fetchEntries } = get();
      const isShown = feedId ? filter.feedId === feedId : filter.categoryId === categoryId;
      if (isShown) void fetchEntries(true, change);
    }

    async function ensureAllCategory(): Promise<number> {
      const find = () => get().categories.find(({ title }) => title === ALL_CATEGORY_TITLE)?.id;
      const known = find();
      if (known !== undefined) return known;
      const created = await get().createCategory(ALL_CATEGORY_TITLE);
      if (created.success && created.data.id) return created.data.id;
      // The server may have had it all along.
      await get().fetchCategories();
      const found = find();
      if (found !== undefined) return found;
      throw new Error((!created.success && created.error) || 'Failed to create All category');
    }

    return {
      ...INITIAL,

      async fetchEntries(reset = false, change) {
        if (change) get().updateFilter(change);
        const isReset = reset || change !== undefined;
        const { loading, loadingMore, filter, showAds } = get();
        if (!isReset && (loading || loadingMore)) return;

        // The newest wish wins: what an older one still answers is dropped.
        const isLatest = beginPage();
        if (isReset) nextOffset = 0;
        const offset = nextOffset;
        const begun = isReset ? { entries: [], hasMore: true, loading: true } : { loadingMore: true };
        set({ error: null, isSignedOut: false, loadingMore: false, ...begun });

        const answer = await bridge
          .getEntries({ params: buildEntryQuery(filter, offset), showAds })
          .catch((error) => ipcFail(messageOf(error)));
        if (!isLatest()) return;
        const settled = { loading: false, loadingMore: false };
        if (!answer.success || !answer.data) {
          const failure = answer.success ? undefined : answer;
          set({
            ...settled,
            error: failure?.error || 'Failed to fetch entries',
            isSignedOut: failure?.code === SIGNED_OUT,
            // A further page can be asked for again.
            hasMore: !isReset,
          });
          return;
        }

        const { total, entries: page, filteredCount = 0, backfillCapped = false } = answer.data;
        nextOffset = answer.data.nextOffset ?? offset + page.length;
        set((before) => ({
          ...settled,
          total,
          // New articles push others onto the next page.
          entries: withoutRepeats(before.entries, page),
          filteredCount: isReset ? filteredCount : before.filteredCount + filteredCount,
          backfillCapped: backfillCapped || (!isReset && before.backfillCapped),
          hasMore: !backfillCapped && page.length > 0 && nextOffset < total,
        }));
      },
      updateFilter(change) {
        nextOffset = 0;
        set(({ filter }) => ({ filter: { ...filter, ...change }, hasMore: true }));
      },
      async fetchCategories() {
        const isLatest = beginCategories();
        const answer = await bridge.getCategories().catch(() => undefined);
        if (isLatest() && answer?.success && answer.data) set({ categories: answer.data });
      },
      async fetchFeeds() {
        const isLatest = beginFeeds();
        const answer = await bridge.getFeeds().catch(() => undefined);
        if (isLatest() && answer?.success && answer.data) set({ feeds: answer.data });
      },
      async toggleBookmark(entryId) {
        const starred = get().entries.find(({ id }) => id === entryId)?.starred ?? false;
        const show = (now: boolean) => changeEntries(({ id }) => id === entryId, { starred: now });
        show(!starred);
        const answer = await bridge.toggleBookmark({ entryId });
        show(answer.success ? (answer.data.starred ?? !starred) : starred);
        return answer;
      },
      toggleShowAds: () => set(({ showAds }) => ({ showAds: !showAds })),
      setViewMode: (viewMode) => set({ viewMode }),

      createCategory: (title) => then(bridge.createCategory({ title }), get().fetchCategories),
      updateCategory: (id, title) => then(bridge.updateCategory({ id, title }), get().fetchCategories),
      deleteCategory: (id) =>
        then(bridge.deleteCategory({ id }), async () => {
          // Its feeds have gone with it, the one in view perhaps among them.
          const { feeds, filter } = get();
          const shown = feeds.find((feed) => feed.id === filter.feedId && feed.category?.id === id);
          await Promise.all([get().fetchCategories(), get().fetchFeeds()]);
          if (shown) reloadIfShown({ feedId: shown.id }, { feedId: undefined, categoryId: undefined });
          else reloadIfShown({ categoryId: id }, { categoryId: undefined });
        }),
      refreshCategory: (id) => then(bridge.refreshCategory({ id }), () => reloadIfShown({ categoryId: id })),
      markCategoryAsRead: (id) =>
        then(bridge.markCategoryAsRead({ id }), () =>
          changeEntries(({ feed }) => feed?.category?.id === id, { status: 'read' }),
        ),
      createFeed: (feed) => then(bridge.createFeed(feed), get().fetchFeeds),
      updateFeed: (id, feed) => then(bridge.updateFeed({ ...feed, id }), get().fetchFeeds),
      deleteFeed: (id) =>
        then(bridge.deleteFeed({ id }), async () => {
          await get().fetchFeeds();
          reloadIfShown({ feedId: id }, { feedId: undefined });
        }),
      refreshFeed: (id) => then(bridge.refreshFeed({ id }), () => reloadIfShown({ feedId: id })),
      markFeedAsRead: (id) =>
        then(bridge.markFeedAsRead({ id }), () =>
          changeEntries(({ feed }) => feed?.id === id, { status: 'read' }),
        ),
      discoverSubscriptions: (url) => bridge.discoverSubscriptions({ url }),
      previewFeedEntries: (feedUrl) => bridge.getFeedEntries({ feedUrl, limit: PREVIEW_SIZE }),
      async addFeedToAll(feedUrl) {
        let categoryId: number;
        try {
          categoryId = await ensureAllCategory();
        } catch (error) {
          return { success: false, error: messageOf(error, 'Failed to resolve All category') };
        }
        return { ...(await then(bridge.addFeed({ feedUrl, categoryId }), get().fetchFeeds)), categoryId };
      },
    };
  });
}

interface Verbs {
  /** Loads the next page; anew from the first one with `reset` or a change of the filter. */
  fetchEntries(reset?: boolean, change?: FilterChange): Promise<void>;
  /** Loads nothing by itself. */
  updateFilter(change: FilterChange): void;
  fetchCategories(): Promise<void>;
  fetchFeeds(): Promise<void>;
  toggleBookmark(entryId: number): Promise<AnswerOf<'inspiration:toggleBookmark'>>;
  toggleShowAds(): void;
  setViewMode(viewMode: Facts['viewMode']): void;
  createCategory(title: string): Promise<AnswerOf<'inspiration:createCategory'>>;
  updateCategory(id: number, title: string): Promise<AnswerOf<'inspiration:updateCategory'>>;
  deleteCategory(id: number): Promise<IpcResult>;
  /** The server reads the feeds of the category again. */
  refreshCategory(id: number): Promise<IpcResult>;
  markCategoryAsRead(id: number): Promise<IpcResult>;
  createFeed(feed: AskOf<'inspiration:createFeed'>): Promise<AnswerOf<'inspiration:createFeed'>>;
  updateFeed(id: number, feed: FeedChange): Promise<AnswerOf<'inspiration:updateFeed'>>;
  deleteFeed(id: number): Promise<IpcResult>;
  refreshFeed(id: number): Promise<IpcResult>;
  markFeedAsRead(id: number): Promise<IpcResult>;
  /** The feeds that the server finds at an address. */
  discoverSubscriptions(url: string): Promise<AnswerOf<'inspiration:discoverSubscriptions'>>;
  previewFeedEntries(url: string): Promise<AnswerOf<'inspiration:getFeedEntries'>>;
  addFeedToAll(feedUrl: string): Promise<AnswerOf<'inspiration:addFeed'> & { categoryId?: number }>;
}

export function buildEntryQuery(filter: InspirationFilter, offset: number): EntryQuery {
  const { timeRange, categoryId, feedId, starred, search } = filter;
  return {
    offset,
    limit: INSPIRATION_PAGE_SIZE,
    order: 'published_at',
    direction: 'desc',
    search: search || undefined,
    category_id: categoryId,
    feed_id: feedId,
    starred,
    published_after: timeRangeToQuery(timeRange),
  };
}

function withoutRepeats(known: InspirationEntry[], page: InspirationEntry[]): InspirationEntry[] {
  const ids = new Set(known.map(({ id }) => id));
  return [...known, ...page.filter(({ id }) => !ids.has(id) && ids.add(id))];
}
