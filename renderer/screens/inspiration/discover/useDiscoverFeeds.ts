/*
 * Loads the catalog of recommended feeds and derives from it what the view needs. Each `refresh`
 * takes a token from `begin`, and only the latest one may write its result, so a slow early answer
 * cannot overwrite a later one. The catalog and the user's subscriptions stay separate; they meet
 * only in the set of subscribed addresses.
 */
import { useCallback, useMemo, useState } from 'react';
import { messageOf } from '../../../../common/errors';
import type { DiscoverFeed, InspirationFeed } from '../../../../common/feeds';
import { dataOf, latestOnly } from '../../../stores';

interface Catalog {
  feeds: DiscoverFeed[];
  categories: string[];
}
const EMPTY: Catalog = { feeds: [], categories: [] };

/** The catalog of recommended feeds. What was loaded stays in view while it is loaded again. */
export function useDiscoverFeeds(subscribed: InspirationFeed[]) {
  // Passed as an initializer, so React calls `latestOnly` itself and keeps the one `begin` for the
  // life of the component.
  const [begin] = useState(latestOnly);
  const [catalog, setCatalog] = useState(EMPTY);
  const [loading, setLoading] = useState(false);
  const [error, setError] = useState<string>();

  const refresh = useCallback(async () => {
    const isLatest = begin();
    setLoading(true);
    setError(undefined);
    const fallback = 'Failed to load feeds';
    try {
      const loaded = dataOf(await appBridge.inspiration.discoverFeeds(), fallback);
      if (isLatest()) setCatalog(loaded);
    } catch (failure) {
      if (!isLatest()) return;
      // Feeds from an earlier load are dropped here, so the error does not stand beside old cards.
      setCatalog(EMPTY);
      setError(messageOf(failure, fallback));
    } finally {
      // An overtaken request must leave the flag alone, because the newer one is still loading or
      // has cleared it already.
      if (isLatest()) setLoading(false);
    }
  }, [begin]);

  const subscribedUrls = useMemo(() => new Set(subscribed.map(({ feed_url }) => feed_url)), [subscribed]);
  return {
    feeds: catalog.feeds,
    categories: discoverCategoryList(catalog),
    loading,
    error,
    subscribedUrls,
    refresh,
  };
}

/** Those that have feeds, in the catalog's order if it names one. */
export function discoverCategoryList({ feeds, categories }: Catalog): string[] {
  const used = new Set(feeds.map(({ category }) => category).filter(Boolean));
  // With feeds in A and C, a catalog order of C, B, A gives C, A. Without an order the names come
  // as the feeds first mention them, and `filter(Boolean)` has already removed feeds that have
  // none.
  return categories.length > 0 ? categories.filter((name) => used.has(name)) : [...used];
}
