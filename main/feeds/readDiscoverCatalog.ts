/*
 * Reads the enabled feeds and the categories from two tables with the anonymous client, and joins
 * them in memory. Categories come first because each feed carries only an id, which is looked up
 * among their names. The database sets the order of both lists, and nulls become empty texts or 0,
 * save for the build date.
 */
import type { DiscoverFeed } from '../../common/feeds';
import { getAnonSupabaseClient } from '../account';
import { rowsOf } from '../remote';

interface FeedRow {
  title: string;
  description: string | null;
  html_url: string | null;
  feed_url: string;
  icon: string | null;
  last_build_date: string | null;
  qty: number | null;
  category_id: number | string | null;
}

/** The feeds that the studio recommends, and the names of all categories in their order. Needs no account. */
export async function readDiscoverCatalog(): Promise<{ feeds: DiscoverFeed[]; categories: string[] }> {
  const client = getAnonSupabaseClient();
  const categories = rowsOf(
    await client.readAll<{ id: number | string; name: string }>('discover_categories', {
      select: 'id, name',
      order: ['sort_order', 'id'],
    }),
  );
  const feeds = rowsOf(
    await client.readAll<FeedRow>('discover_feeds', {
      select: 'title, description, html_url, feed_url, icon, last_build_date, qty, category_id',
      where: [['enabled', 'eq', true]],
      order: ['sort_order', 'feed_url'],
    }),
  );
  // A Map compares keys strictly, so both tables must give an id in the same type. A feed whose id
  // is null or not listed gets an empty category.
  const names = new Map(categories.map(({ id, name }) => [id, name]));
  return {
    feeds: feeds.map((feed) => ({
      title: feed.title,
      description: feed.description ?? '',
      category: names.get(feed.category_id ?? '') ?? '',
      htmlUrl: feed.html_url ?? '',
      url: feed.feed_url,
      icon: feed.icon ?? '',
      lastBuildDate: feed.last_build_date,
      qty: feed.qty ?? 0,
    })),
    categories: categories.map(({ name }) => name),
  };
}
