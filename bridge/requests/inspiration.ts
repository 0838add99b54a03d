import type {
  DiscoveredSubscription,
  DiscoverFeed,
  EntriesAnswer,
  EntryQuery,
  FeedPreview,
  InspirationCategory,
  InspirationEntry,
  InspirationFeed,
} from '../../common/feeds';
import type { IpcFailure, IpcResult } from '../envelope';

/** What a feed may be told; an absent field stays as it is. User name and password are for protected feeds. */
interface FeedFields {
  title?: string | null;
  category_id?: number | null;
  username?: string;
  password?: string;
  crawler?: boolean | null;
  user_agent?: string;
}

type ById = { ask: { id: number }; answer: IpcResult };
/** The answer to a new feed says when the user has it already. */
type Added<Data> = IpcResult<Data> | (IpcFailure & { alreadyExists: true });

/** The reader of feeds. Failures carry the code `SIGNED_OUT` when signing in mends them. */
export interface InspirationRequests {
  /** Advertisements are left out, unless the settings or `showAds` let them pass. */
  'inspiration:getEntries': {
    ask: { params?: EntryQuery; showAds?: boolean };
    answer: IpcResult<EntriesAnswer>;
  };
  'inspiration:getCategories': { ask: undefined; answer: IpcResult<InspirationCategory[]> };
  'inspiration:getFeeds': { ask: undefined; answer: IpcResult<InspirationFeed[]> };
  'inspiration:getEntry': { ask: { entryId: number }; answer: IpcResult<InspirationEntry> };
  /** `starred` is absent when the server did not tell what has become of it. */
  'inspiration:toggleBookmark': { ask: { entryId: number }; answer: IpcResult<{ starred?: boolean }> };
  'inspiration:openExternal': { ask: { url: string }; answer: IpcResult<{ success: true }> };
  'inspiration:createCategory': { ask: { title: string }; answer: IpcResult<InspirationCategory> };
  'inspiration:updateCategory': {
    ask: { id: number; title: string };
    answer: IpcResult<InspirationCategory>;
  };
  'inspiration:deleteCategory': ById;
  'inspiration:refreshCategory': ById;
  'inspiration:markCategoryAsRead': ById;
  'inspiration:createFeed': { ask: { feed_url: string } & FeedFields; answer: Added<{ feed_id: number }> };
  'inspiration:updateFeed': {
    ask: { id: number; feed_url?: string; disabled?: boolean } & FeedFields;
    answer: IpcResult<InspirationFeed>;
  };
  'inspiration:deleteFeed': ById;
  'inspiration:refreshFeed': ById;
  'inspiration:markFeedAsRead': ById;
  /** The feeds that a web page offers. */
  'inspiration:discoverSubscriptions': { ask: { url: string }; answer: IpcResult<DiscoveredSubscription[]> };
  /** The recommended feeds, with the names of all categories in their order. */
  'inspiration:discoverFeeds': {
    ask: undefined;
    answer: IpcResult<{ feeds: DiscoverFeed[]; categories: string[] }>;
  };
  'inspiration:addFeed': {
    ask: { feedUrl: string; categoryId: number };
    answer: Added<{ success: true }>;
  };
  /** Reads a feed at its own address, subscribed or not; 20 entries unless `limit` says otherwise. */
  'inspiration:getFeedEntries': { ask: { feedUrl: string; limit?: number }; answer: IpcResult<FeedPreview> };
}
