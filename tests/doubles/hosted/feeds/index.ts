/*
 * Gives the published feeds their addresses and derives the discover catalog from them. The
 * catalog takes the list that openFeeds returns, so a feed has the same address in both.
 */
import { type PublishedFeed, publishedFeeds } from './published';
import { siteOf } from './writeFeed';

export { FeedServer } from './FeedServer';
export type { PublishedFeed } from './published';
export { writeFeed } from './writeFeed';

/** The feeds that stand at the addresses below `hostedUrl`. */
export function openFeeds(hostedUrl: string): (PublishedFeed & { url: string })[] {
  const feeds = publishedFeeds(`${hostedUrl}/pictures`);
  return feeds.map((feed) => ({ ...feed, url: `${hostedUrl}/feeds/${feed.slug}` }));
}

/** The tables of the discover catalog. */
export function discoverTables(feeds: (PublishedFeed & { url: string })[]) {
  // Distinct names in the order they first appear. A name's place plus one is its id, and
  // category_id below is worked out the same way, so the two must change together. Feeds without a
  // recommendation are left out but still count in sort_order, which therefore has gaps.
  const names = [...new Set(feeds.flatMap(({ recommended }) => recommended?.category ?? []))];
  return {
    discover_categories: names.map((name, index) => ({ id: index + 1, name, sort_order: index })),
    discover_feeds: feeds.flatMap(({ slug, url, title, description, recommended, articles }, index) => {
      if (!recommended) return [];
      return {
        title,
        description,
        html_url: siteOf(slug),
        feed_url: url,
        icon: '',
        last_build_date: new Date(articles[0]!.time * 1000).toISOString().slice(0, 10),
        qty: recommended.readers,
        category_id: names.indexOf(recommended.category) + 1,
        enabled: true,
        sort_order: index,
      };
    }),
  };
}
