/*
 * Answers the requests of a feed reader from memory: a table of routes matches method and path and
 * calls a method that reads or changes the categories, feeds and entries. These hold references to
 * one another, an entry to its feed and a feed to its category, so a rename shows everywhere
 * without being copied. Subscribing takes the articles from the published feeds handed to the
 * constructor, and removing a feed or category takes its entries along. The small functions at the
 * end shape the answers.
 */
import type { InspirationCategory, InspirationEntry, InspirationFeed } from '../../../../common/feeds';
import type { Answer } from '../../kit';
import type { PublishedFeed } from './published';
import { linkOf, siteOf } from './writeFeed';

/**
 * The ids are the numbers captured from the path, in order; the body is an empty object when none
 * was sent.
 */
type Handler = (ids: number[], body: Record<string, unknown>, query: URLSearchParams) => Answer;
type Subscribed = InspirationFeed & { category: InspirationCategory };

/** In articles, when nothing else is asked for. */
const PAGE_SIZE = 100;

/** The feed server of one account: what its user reads, and the part of its interface that the program uses. */
export class FeedServer {
  /**
   * The first one is where a feed goes that is subscribed to without a category.
   */
  readonly categories: InspirationCategory[] = [];
  readonly feeds: Subscribed[] = [];
  /**
   * Replaced by a new array when feeds are removed, so read it afresh instead of keeping a
   * reference.
   */
  entries: InspirationEntry[] = [];
  /**
   * One counter for categories, feeds and articles, so no two things get the same number from it,
   * whatever their kind.
   */
  private lastId = 0;

  /**
   * The patterns are anchored at both ends, so a shorter path doesn't catch a longer one and the
   * order of the routes doesn't matter.
   */
  private readonly routes: [method: string, path: RegExp, handler: Handler][] = [
    ['GET', /^\/v1\/categories$/, () => ({ json: this.categories })],
    ['POST', /^\/v1\/categories$/, (_, { title }) => this.addCategory(String(title))],
    ['PUT', /^\/v1\/categories\/(\d+)$/, ([id], { title }) => this.renameCategory(id!, String(title))],
    ['DELETE', /^\/v1\/categories\/(\d+)$/, ([id]) => this.removeCategory(id!)],
    ['PUT', /^\/v1\/categories\/(\d+)\/refresh$/, ([id]) => done(this.categories, id!)],
    [
      'PUT',
      /^\/v1\/categories\/(\d+)\/mark-all-as-read$/,
      ([id]) => this.markRead(this.categories, id!, ({ category }) => category!.id === id),
    ],
    ['GET', /^\/v1\/feeds$/, () => ({ json: this.feeds })],
    ['POST', /^\/v1\/feeds$/, (_, body) => this.subscribe(String(body.feed_url), body)],
    ['PUT', /^\/v1\/feeds\/(\d+)$/, ([id], body) => this.changeFeed(id!, body)],
    ['DELETE', /^\/v1\/feeds\/(\d+)$/, ([id]) => this.removeFeeds((feed) => feed.id === id)],
    ['PUT', /^\/v1\/feeds\/(\d+)\/refresh$/, ([id]) => done(this.feeds, id!)],
    [
      'PUT',
      /^\/v1\/feeds\/(\d+)\/mark-all-as-read$/,
      ([id]) => this.markRead(this.feeds, id!, (feed) => feed.id === id),
    ],
    ['POST', /^\/v1\/discover$/, (_, { url }) => this.discover(String(url))],
    ['GET', /^\/v1\/entries$/, (_ids, _body, query) => this.list(query)],
    ['GET', /^\/v1\/entries\/(\d+)$/, ([id]) => shown(this.entries, id!)],
    ['PUT', /^\/v1\/entries\/(\d+)\/bookmark$/, ([id]) => this.turnStar(id!)],
  ];

  /** `published` is what stands on the web; its feeds with a category are read from the start. */
  constructor(
    private readonly published: (PublishedFeed & { url: string })[],
    options: { isEmpty?: boolean } = {},
  ) {
    // Comes before the return below, so an empty account has its default category too.
    this.addCategory('All');
    if (options.isEmpty) return;
    for (const { url, category } of published) {
      if (!category) continue;
      // Several feeds share a category. From the second on this is refused as a duplicate and the
      // answer ignored; the line below finds the category either way.
      this.addCategory(category);
      const { id } = this.categories.find(({ title }) => title === category)!;
      this.subscribe(url, { category_id: id });
    }
    // Some were read before, and one was kept.
    for (const [index, entry] of this.newestFirst().entries()) if (index % 4 === 3) entry.status = 'read';
    // Position 6 isn't among those marked as read (3, 7, 11 and so on), so the starred article is
    // an unread one. An account that isn't empty needs at least seven articles for this.
    this.newestFirst()[6]!.starred = true;
  }

  /** Carries out what the proxy hands on. */
  answer({ path = '', method = 'GET', body }: { path?: string; method?: string; body?: object }): Answer {
    // The base is there just so that a bare path can be parsed; the host plays no part afterwards.
    const { pathname, searchParams } = new URL(path, 'http://feeds');
    for (const [verb, pattern, handler] of this.routes) {
      const parts = pattern.exec(pathname);
      // The captured ids are text and become numbers here, since the handlers compare them
      // strictly. Spreading a missing body gives an empty object, which the handlers can take
      // apart.
      if (parts && verb === method) return handler(parts.slice(1).map(Number), { ...body }, searchParams);
    }
    return { status: 404, body: '404 page not found' };
  }

  /** Adds an article to a feed, the first unless it is named. */
  add(article: Partial<InspirationEntry>): InspirationEntry {
    // What the caller gives wins over the defaults, the id included. In an account without feeds
    // the default feed is undefined.
    const entry: InspirationEntry = {
      id: ++this.lastId,
      title: `Article ${this.lastId}`,
      content: '<p>Text</p>',
      url: `https://example.com/${this.lastId}`,
      published_at: new Date().toISOString(),
      status: 'unread',
      starred: false,
      author: '',
      reading_time: 1,
      feed: this.feeds[0],
      ...article,
    };
    this.entries.push(entry);
    // The stored object itself, so a later change to it shows in the answers.
    return entry;
  }

  private newestFirst(): InspirationEntry[] {
    // Sorts a copy, but of the same entry objects, so the constructor can mark them through it. At
    // equal times the higher id comes first.
    return this.entries.toSorted((a, b) => timeOf(b) - timeOf(a) || b.id - a.id);
  }

  private list(query: URLSearchParams): Answer {
    // Keeps a missing parameter apart from 0, so that an absent filter lets everything through.
    const number = (name: string) => (query.has(name) ? Number(query.get(name)) : undefined);
    const [category, feed, after, before] = [
      'category_id',
      'feed_id',
      'published_after',
      'published_before',
    ].map(number);
    const search = (query.get('search') ?? '').toLowerCase();
    // The bounds come in seconds and the entry's time in milliseconds, hence the division. Both
    // bounds are exclusive, and an empty search text is contained in every article.
    const fitting = this.newestFirst().filter(
      (entry) =>
        (category === undefined || entry.feed?.category?.id === category) &&
        (feed === undefined || entry.feed?.id === feed) &&
        (after === undefined || timeOf(entry) / 1000 > after) &&
        (before === undefined || timeOf(entry) / 1000 < before) &&
        (!query.has('status') || entry.status === query.get('status')) &&
        (!query.has('starred') || String(entry.starred) === query.get('starred')) &&
        `${entry.title} ${entry.content}`.toLowerCase().includes(search),
    );
    // Oldest first unless desc is asked for.
    if (query.get('direction') !== 'desc') fitting.reverse();
    const start = number('offset') ?? 0;
    const entries = fitting.slice(start, start + (number('limit') ?? PAGE_SIZE));
    // The total counts what fits before paging, so a caller can tell whether more follows.
    return { json: { total: fitting.length, entries } };
  }

  private turnStar(id: number): Answer {
    const entry = this.entries.find((known) => known.id === id);
    if (!entry) return refuse(404, 'Resource Not Found');
    // A switch and not a setting: a second call takes the star away again.
    entry.starred = !entry.starred;
    return { status: 204 };
  }

  private addCategory(title: string): Answer {
    if (!title.trim()) return refuse(400, 'The title is mandatory.');
    if (this.categories.some((known) => known.title === title))
      return refuse(400, 'This category already exists.');
    const category = { id: ++this.lastId, title };
    this.categories.push(category);
    return { status: 201, json: category };
  }

  private renameCategory(id: number, title: string): Answer {
    // A category may be given the title it already has, so its own id is left out of the
    // comparison.
    if (this.categories.some((known) => known.title === title && known.id !== id))
      return refuse(400, 'This category already exists.');
    const category = this.categories.find((known) => known.id === id);
    if (!category) return refuse(404, 'Resource Not Found');
    category.title = title;
    return { status: 201, json: category };
  }

  private removeCategory(id: number): Answer {
    const place = this.categories.findIndex((known) => known.id === id);
    if (place < 0) return refuse(404, 'Resource Not Found');
    this.categories.splice(place, 1);
    // The answer is ignored, because removeFeeds refuses when the category had no feeds and that
    // is no failure here.
    this.removeFeeds(({ category }) => category.id === id);
    return { status: 204 };
  }

  private subscribe(url: string, { category_id: wanted, title }: Record<string, unknown>): Answer {
    // The id must be a number to be found. When none is given the first category is taken.
    const category = wanted ? this.categories.find(({ id }) => id === wanted) : this.categories[0];
    if (!category) return refuse(400, 'This category does not exist or does not belong to this user.');
    // The checks all come before the first change, so a refused subscription leaves nothing
    // behind.
    if (this.feeds.some((known) => known.feed_url === url)) return refuse(400, 'This feed already exists.');
    const found = this.published.find((known) => known.url === url);
    if (!found) return refuse(500, 'Unable to fetch this resource (Status Code = 404)');
    const feed = {
      id: ++this.lastId,
      title: String(title || found.title),
      feed_url: url,
      site_url: siteOf(found.slug),
      category,
    };
    this.feeds.push(feed);
    // The time and minutes are taken out because an entry has them under other names and, for the
    // time, in another form; title, content and author pass through. The index is the article's
    // place in its feed and goes into its link.
    for (const [index, { time, minutes, ...article }] of found.articles.entries()) {
      const published_at = new Date(time * 1000).toISOString();
      this.add({ ...article, published_at, reading_time: minutes, url: linkOf(found.slug, index), feed });
    }
    return { status: 201, json: { feed_id: feed.id } };
  }

  private changeFeed(id: number, body: Record<string, unknown>): Answer {
    const feed = this.feeds.find((known) => known.id === id);
    if (!feed) return refuse(404, 'Resource Not Found');
    const category = this.categories.find((known) => known.id === body.category_id);
    // Refused before the title is touched, so a bad category doesn't leave the feed half changed.
    // A missing or empty title keeps the old one.
    if (body.category_id && !category)
      return refuse(400, 'This category does not exist or does not belong to this user.');
    if (body.title) feed.title = String(body.title);
    if (category) feed.category = category;
    return { status: 201, json: feed };
  }

  private removeFeeds(isMeant: (feed: Subscribed) => boolean): Answer {
    // Collected before anything is removed, since taking items out of the list while walking
    // through it would skip some.
    const gone = this.feeds.filter(isMeant);
    if (gone.length === 0) return refuse(404, 'Resource Not Found');
    for (const feed of gone) this.feeds.splice(this.feeds.indexOf(feed), 1);
    // An entry without a feed has no id to match and stays.
    this.entries = this.entries.filter(({ feed }) => !gone.some(({ id }) => id === feed?.id));
    return { status: 204 };
  }

  private markRead(list: { id: number }[], id: number, isMeant: (feed: InspirationFeed) => boolean): Answer {
    for (const entry of this.entries) if (entry.feed && isMeant(entry.feed)) entry.status = 'read';
    // The entries don't tell whether the id exists, so the list decides: a known category without
    // articles gives 204, an unknown one 404.
    return done(list, id);
  }

  /** A feed's own address, or its web site. */
  private discover(address: string): Answer {
    const found = this.published.filter(({ url, slug }) => url === address || siteOf(slug) === address);
    if (found.length === 0) return refuse(404, 'Unable to find any subscription.');
    // Both RSS formats are reported as rss.
    return {
      json: found.map(({ url, title, format }) => ({ url, title, type: format === 'atom' ? 'atom' : 'rss' })),
    };
  }
}

/** As the feed server refuses; the proxy before it says "error". */
function refuse(status: number, message: string): Answer {
  return { status, json: { error_message: message } };
}

function shown(list: { id: number }[], id: number): Answer {
  const found = list.find((known) => known.id === id);
  return found ? { json: found } : refuse(404, 'Resource Not Found');
}

/**
 * For actions that have nothing to hand back. A refresh does no more than this: it checks the id
 * and fetches nothing.
 */
function done(list: { id: number }[], id: number): Answer {
  return list.some((known) => known.id === id) ? { status: 204 } : refuse(404, 'Resource Not Found');
}

function timeOf({ published_at }: InspirationEntry): number {
  return Date.parse(published_at);
}
