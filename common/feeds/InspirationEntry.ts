/** A folder of the inspiration reader, as its feed server lists it. */
export interface InspirationCategory {
  id: number;
  title: string;
}

export interface InspirationFeed {
  id: number;
  title: string;
  feed_url: string;
  site_url: string;
  category?: InspirationCategory;
}

/** An article, as the feed server gives it. */
export interface InspirationEntry {
  id: number;
  title: string;
  /** HTML of whoever wrote the feed. */
  content: string;
  url: string;
  published_at: string;
  status: 'read' | 'unread' | 'removed';
  starred: boolean;
  author?: string;
  /** In minutes. */
  reading_time?: number;
  feed?: InspirationFeed;
}

/** Which articles the feed server is asked for. Times are in seconds since the epoch. */
export interface EntryQuery {
  offset?: number;
  limit?: number;
  order?: string;
  direction?: 'asc' | 'desc';
  status?: InspirationEntry['status'];
  search?: string;
  starred?: boolean;
  category_id?: number;
  feed_id?: number;
  published_after?: number;
  published_before?: number;
}

/** A page of the reader. */
export interface EntriesAnswer {
  /** How many articles fit the query, advertisements included. */
  total: number;
  entries: InspirationEntry[];
  /** Where the next page begins. */
  nextOffset: number;
  /** How many advertisements were left out; absent when none were looked for. */
  filteredCount?: number;
  /** So many advertisements that the page is not full, although there may be more articles. */
  backfillCapped?: boolean;
}

/** A feed that the server has found on a web page. */
export interface DiscoveredSubscription {
  url: string;
  title: string;
  /** The format, in the server's words. */
  type: string;
}

/** A feed that the studio recommends. */
export interface DiscoverFeed {
  title: string;
  description: string;
  /** The name of its category, if any. */
  category: string;
  htmlUrl: string;
  url: string;
  icon: string;
  lastBuildDate: string | null;
  /** How many subscribe to it. */
  qty: number;
}

/** What stands in a feed at its own address. All texts are plain. */
export interface FeedPreview {
  feedTitle: string;
  entries: {
    title: string;
    link: string;
    pubDate: string | null;
    description: string;
    author: string | null;
  }[];
}
