/*
 * Connects the windows' channels for feeds, categories and entries to the work behind them. Most
 * handlers become one request to the feed server; the catalog and the preview of a feed are read
 * without it. Each handler goes through one wrapper, which turns results and a missing login into
 * IPC answers and leaves other errors to the general one. Adding a feed has a second wrapper
 * around that, for feeds the user already has. Small helpers build the paths and the requests
 * whose answer does not matter.
 */
import { type AskOf, IPC_CHANNELS, type IpcFailure, ipcFail, ipcOk } from '../../bridge';
import {
  type DiscoveredSubscription,
  type InspirationCategory,
  type InspirationEntry,
  type InspirationFeed,
  SIGNED_OUT,
} from '../../common/feeds';
import { system } from '../../platform/desktop';
import { answer, registerIpcHandler } from '../requests';
import { inspirationEntriesService } from './InspirationEntriesService';
import { FeedServerError, minifluxRequest, SignedOutError } from './minifluxRequest';
import { readDiscoverCatalog } from './readDiscoverCatalog';
import { readFeed } from './readFeed';

/** What windows may ask about the user's feeds, and about others that he may like. */
export function registerInspirationHandlers(): void {
  const { inspiration } = IPC_CHANNELS;

  registerIpcHandler(
    inspiration.getEntries,
    tell('Failed to fetch entries', (ask) =>
      inspirationEntriesService.fetchEntriesWithFilter(ask.params ?? {}, ask),
    ),
  );
  registerIpcHandler(
    inspiration.getEntry,
    tell('Failed to fetch entry', ({ entryId }) => minifluxRequest<InspirationEntry>(at('entries', entryId))),
  );
  registerIpcHandler(
    inspiration.toggleBookmark,
    tell('Failed to toggle bookmark', async ({ entryId }) => {
      // Must come before the read below, which would otherwise give the old state. If it fails,
      // nothing is read and the window gets the failure.
      await minifluxRequest(`${at('entries', entryId)}/bookmark`, { method: 'PUT' });
      // It is done, whether or not the server tells what has become of it.
      const entry = await minifluxRequest<InspirationEntry>(at('entries', entryId)).catch(() => undefined);
      return { starred: entry?.starred };
    }),
  );
  registerIpcHandler(
    inspiration.openExternal,
    tell('Failed to open URL', async ({ url }) => {
      await system.openExternal(url);
      return { success: true as const };
    }),
  );

  registerIpcHandler(
    inspiration.getCategories,
    tell('Failed to fetch categories', () => minifluxRequest<InspirationCategory[]>('/v1/categories')),
  );
  registerIpcHandler(
    inspiration.createCategory,
    tell('Failed to create category', ({ title }) =>
      minifluxRequest<InspirationCategory>('/v1/categories', { method: 'POST', body: { title } }),
    ),
  );
  registerIpcHandler(
    inspiration.updateCategory,
    tell('Failed to update category', ({ id, title }) =>
      minifluxRequest<InspirationCategory>(at('categories', id), { method: 'PUT', body: { title } }),
    ),
  );
  registerIpcHandler(inspiration.deleteCategory, order('Failed to delete category', 'DELETE', 'categories'));
  registerIpcHandler(
    inspiration.refreshCategory,
    order('Failed to refresh category', 'PUT', 'categories', '/refresh'),
  );
  registerIpcHandler(
    inspiration.markCategoryAsRead,
    order('Failed to mark category as read', 'PUT', 'categories', '/mark-all-as-read'),
  );

  registerIpcHandler(
    inspiration.getFeeds,
    tell('Failed to fetch feeds', () => minifluxRequest<InspirationFeed[]>('/v1/feeds')),
  );
  registerIpcHandler(
    inspiration.createFeed,
    tellOfNewFeed('Failed to create feed', (feed) => subscribe(feed)),
  );
  registerIpcHandler(
    inspiration.addFeed,
    tellOfNewFeed('Failed to add feed', async ({ feedUrl, categoryId }) => {
      // Awaited, so that a refusal reaches the wrapper; the id of the new feed is not passed on.
      await subscribe({ feed_url: feedUrl, category_id: categoryId });
      return { success: true as const };
    }),
  );
  registerIpcHandler(
    inspiration.updateFeed,
    tell('Failed to update feed', (feed) => {
      // Named one by one, so that the id and any other field the window sends stay out of the
      // body.
      const { id, title, feed_url, category_id, username, password, crawler, user_agent, disabled } = feed;
      // What is not named does not go out, and stays as it is.
      const body = { title, feed_url, category_id, username, password, crawler, user_agent, disabled };
      return minifluxRequest<InspirationFeed>(at('feeds', id), { method: 'PUT', body });
    }),
  );
  registerIpcHandler(inspiration.deleteFeed, order('Failed to delete feed', 'DELETE', 'feeds'));
  registerIpcHandler(inspiration.refreshFeed, order('Failed to refresh feed', 'PUT', 'feeds', '/refresh'));
  registerIpcHandler(
    inspiration.markFeedAsRead,
    order('Failed to mark feed as read', 'PUT', 'feeds', '/mark-all-as-read'),
  );

  registerIpcHandler(
    inspiration.discoverSubscriptions,
    tell('Failed to discover subscriptions', ({ url }) =>
      minifluxRequest<DiscoveredSubscription[]>('/v1/discover', { method: 'POST', body: { url } }),
    ),
  );
  registerIpcHandler(inspiration.discoverFeeds, tell('Failed to fetch discover feeds', readDiscoverCatalog));
  // Without a limit, readFeed falls back to its own default of 20 entries.
  registerIpcHandler(
    inspiration.getFeedEntries,
    tell('Failed to fetch feed entries', ({ feedUrl, limit }) => readFeed(feedUrl, limit)),
  );
}

/** Answers what the work gives; a failure that only signing in mends has a code of its own. */
function tell<Payload extends unknown[], Data>(
  fallback: string,
  work: (...payload: Payload) => Promise<Data>,
) {
  return answer(fallback, async (...payload: Payload) => {
    try {
      return ipcOk(await work(...payload));
    } catch (error) {
      // Caught here, before the general wrapper sees it, so that the window can tell by the code
      // that a login is wanted.
      if (error instanceof SignedOutError) return ipcFail(error.message, SIGNED_OUT);
      throw error;
    }
  });
}

/**
 * Has three outcomes: the result of the work, an ordinary failure, or a failure marked
 * alreadyExists. The last starts as a success without data, because the inner wrapper has no way
 * to pass on the extra mark.
 */
function tellOfNewFeed<Ask, Data>(fallback: string, work: (ask: Ask) => Promise<Data>) {
  const answerAsked = tell(fallback, async (ask: Ask) => {
    try {
      // Wrapped in an object, so that even work that gives undefined is not taken for a known
      // feed.
      return { added: await work(ask) };
    } catch (error) {
      if (isKnownFeed(error)) return undefined;
      throw error;
    }
  });
  return async (ask: Ask) => {
    const answered = await answerAsked(ask);
    if (!answered.success) return answered;
    if (answered.data) return ipcOk(answered.data.added);
    return { ...ipcFail('Feed already exists'), alreadyExists: true } as IpcFailure & { alreadyExists: true };
  };
}

/** Servers tell it in two ways. */
function isKnownFeed(error: unknown): boolean {
  if (!(error instanceof FeedServerError)) return false;
  // A 409 is enough by itself. A 400 can mean other things, so its message must say so too: "This
  // feed already exists" counts, "Invalid URL" does not.
  return error.status === 409 || (error.status === 400 && /already exists/i.test(error.message));
}

/**
 * For requests where only success or failure counts; the server's answer is dropped. With 'PUT',
 * 'feeds', '/refresh' and id 7 it sends PUT /v1/feeds/7/refresh.
 */
function order(fallback: string, method: string, kind: 'categories' | 'feeds', verb = '') {
  return tell(fallback, async ({ id }: { id: number }): Promise<undefined> => {
    await minifluxRequest(at(kind, id) + verb, { method });
  });
}

function at(kind: 'categories' | 'entries' | 'feeds', id: number): string {
  // The number type is not checked at run time, and encoding keeps whatever arrives within one
  // segment of the path: "3/x" becomes "3%2Fx".
  return `/v1/${kind}/${encodeURIComponent(id)}`;
}

/** The server takes an empty text for an answer, and finds title and the like itself where nothing is said. */
function subscribe({
  feed_url,
  category_id,
  crawler,
  ...texts
}: AskOf<'inspiration:createFeed'>): Promise<{ feed_id: number }> {
  const { title, username, password, user_agent } = texts;
  // Texts use || so that '' becomes undefined, while crawler uses ?? because false is a real
  // choice: an empty title stays out, and crawler: false goes along.
  const body = {
    feed_url,
    category_id: category_id ?? undefined,
    title: title || undefined,
    username: username || undefined,
    password: password || undefined,
    crawler: crawler ?? undefined,
    user_agent: user_agent || undefined,
  };
  return minifluxRequest('/v1/feeds', { method: 'POST', body });
}
