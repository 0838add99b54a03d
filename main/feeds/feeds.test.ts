/*
 * Runs the feed service, its IPC handlers and the summary handler against local doubles of the
 * hosted server and the chat gateway. Most calls take the same way as those of a window, through
 * `ask`; paging, time windows and reports are called directly. The tests share one session, one
 * set of settings and one feed server, and only the list of recorded requests is emptied in
 * between. Their order therefore matters: a test that signs out signs in again, and changed
 * settings stay for the tests behind it.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { AnswerOf, AskOf, Requests } from '../../bridge';
import { type InspirationEntry, SIGNED_OUT } from '../../common/feeds';
import type { ScheduledTask } from '../../common/schedule';
import { ipc, type Requester } from '../../platform/desktop';
import { type Doubles, startDoubles } from '../../tests/doubles';
import { supabaseAuthService } from '../account';
import { translateMain } from '../requests';
import { updateSettings } from '../settings';
import { inspirationEntriesService as service } from './InspirationEntriesService';
import { createInspirationSummaryHandler, inspirationSummaryHandler } from './inspirationSummaryHandler';
import { registerInspirationHandlers } from './registerInspirationHandlers';

/**
 * Calls to the feed server arrive at this one address, with the real path and method in the body.
 * An answer set for it therefore meets whichever feed call comes next.
 */
const proxy = { path: '/functions/v1/miniflux-proxy' };
/**
 * Taken once, in seconds, so that the ages of articles in one test are measured from the same
 * moment.
 */
const NOW = Math.floor(Date.now() / 1000);
let doubles: Doubles;

/**
 * Takes the prefix off the channel names. `infer C` makes the condition run over each name
 * separately; without it the whole union would be compared at once and give `never`.
 */
type Asked = keyof Requests extends infer C ? (C extends `inspiration:${infer Name}` ? Name : never) : never;

/** As a window asks: `ask('getFeeds', undefined)`. */
const ask = <Name extends Asked>(name: Name, payload: AskOf<`inspiration:${Name}`>) =>
  ipc.invoke({} as Requester, `inspiration:${name}`, payload) as Promise<AnswerOf<`inspiration:${Name}`>>;

beforeAll(async () => {
  // Failures are provoked on purpose below, and their logs would bury the results.
  vi.spyOn(console, 'error').mockReturnValue();
  doubles = await startDoubles();
  // The doubles have to be in use before anybody signs in, since the login already asks the hosted
  // server.
  doubles.useHere();
  registerInspirationHandlers();
  await signIn();
});
afterAll(async () => {
  expect(doubles.leaks()).toEqual([]);
  await doubles.stop();
});
beforeEach(() => {
  doubles.hosted.requests.length = 0;
});

const signIn = () => supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);

/** Newest first: what `titles` says, one minute apart. */
function publish(titles: string[]): void {
  // Replaces the articles of all feeds, so `publish([])` empties the server. The distance of a
  // minute gives every article its own time and sorting by date one possible result.
  const server = doubles.hosted.feedsOf();
  server.entries = [];
  titles.forEach((title, index) => {
    server.add({ title, published_at: new Date((NOW - index * 60) * 1000).toISOString() });
  });
}

/**
 * The word in the title is what makes an article an advertisement; the number keeps titles
 * distinct, so that a lost or doubled one shows.
 */
const numbered = (count: number, isAd: (index: number) => boolean) =>
  Array.from({ length: count }, (_, index) => `${isAd(index) ? '广告' : 'Article'} ${index}`);

const newestFirst = { order: 'published_at', direction: 'desc' } as const;

test('pages without advertisements are full, and none of their articles is lost or shown twice', async () => {
  publish(numbered(330, (index) => index % 3 === 0));
  const seen: string[] = [];
  let [offset, hidden] = [0, 0];
  // Two of three articles remain, so a page of 20 uses up 30: the first ends at offset 30, the
  // eleventh at 330, with 10 hidden on each.
  for (let page = 0; page < 11; page++) {
    const answer = await service.fetchEntriesWithFilter({ ...newestFirst, offset, limit: 20 });
    expect(answer).toMatchObject({ total: 330, backfillCapped: false, entries: { length: 20 } });
    seen.push(...answer.entries.map(({ title }) => title));
    offset = answer.nextOffset;
    hidden += answer.filteredCount!;
  }
  // Comparing the whole list, in order, finds gaps and repetitions at the seams between pages.
  expect(seen).toEqual(
    numbered(330, (index) => index % 3 === 0).filter((title) => !title.startsWith('广告')),
  );
  expect([offset, hidden]).toEqual([330, 110]);
});

test('a flood of advertisements ends the search for others, until they are asked for', async () => {
  publish(numbered(700, (index) => index !== 499));
  // Without a limit 20 are wanted. Five scans of 100 cover the articles 100 to 599, find number
  // 499 and hide the other 499; 100 more are left, so the search was capped and not finished.
  const answer = await service.fetchEntriesWithFilter({ ...newestFirst, offset: 100 });
  expect(answer).toMatchObject({ backfillCapped: true, nextOffset: 600, filteredCount: 499 });
  expect(answer.entries.map(({ title }) => title)).toEqual(['Article 499']);

  // With `showAds` the server's page is passed on as it is: one request, no count of hidden
  // articles, and an offset moved by the 20 received.
  const all = await service.fetchEntriesWithFilter({ ...newestFirst, limit: 20 }, { showAds: true });
  expect(all).toEqual({ total: 700, nextOffset: 20, entries: expect.objectContaining({ length: 20 }) });
  await updateSettings((settings) => ({
    ...settings,
    inspirationAdFilter: { enabled: false, customKeywords: [] },
  }));
  // The missing count tells a window that nothing was filtered, which a count of 0 would not.
  expect(await service.fetchEntriesWithFilter({ limit: 5 })).not.toHaveProperty('filteredCount');
  // The keyword is written in other letters than the title below, because upper and lower case
  // must not matter. This setting stays in force for the following tests.
  await updateSettings((settings) => ({
    ...settings,
    inspirationAdFilter: { enabled: true, customKeywords: ['SOLD out'] },
  }));
  publish(['Sold out', 'Article 2']);
  expect((await service.fetchEntriesWithFilter({})).entries).toHaveLength(1);
});

test('articles too large for one answer come in smaller ones', async () => {
  publish(numbered(30, () => false));
  // The scan begins with 100 articles and quarters the number whenever the answer is too large:
  // 25, 7, 2. Pages of 7 reach 28 in four scans; if the size were not remembered or fell to 2, the
  // five scans might not be enough.
  for (const entry of doubles.hosted.feedsOf().entries) entry.content = 'x'.repeat(500_000);
  const { entries, nextOffset } = await service.fetchEntriesWithFilter({ ...newestFirst, limit: 28 });
  expect([entries.length, nextOffset]).toEqual([28, 28]);
});

test('a window of time is read feed by feed, up to its cap', async () => {
  const server = doubles.hosted.feedsOf();
  publish([]);
  const [first, second] = server.feeds;
  const add = (count: number, feed = first, age = 60) => {
    for (let index = 0; index < count; index++) {
      server.add({ feed, published_at: new Date((NOW - age - index) * 1000).toISOString() });
    }
  };
  // The first feed has more than the cap of 200 within the window. The second has 10 newer
  // articles inside it and 10 that are 100,000 seconds old, beyond the 50,000 asked for.
  add(250);
  add(10, second, 0);
  add(10, second, 100_000);
  const read = (scope: ScheduledTask['config']['scope']) =>
    service.fetchAllInWindow({ publishedAfterSec: NOW - 50_000, scope });
  const idsOf = async (feedIds?: number[]) =>
    (await read({ mode: 'feeds', feedIds })).entries.map(({ feed }) => feed!.id);

  const both = await idsOf([first!.id, second!.id]);
  // The feeds take turns, so the small one keeps all its 10 and the large one fills the other 190
  // places. Cutting the joined lists one behind the other would have left only the first feed.
  expect([both.length, both.filter((id) => id === second!.id).length]).toEqual([200, 10]);
  expect(await idsOf([second!.id])).toHaveLength(10);
  const all = await read({ mode: 'all' });
  // In mode `all` there is a single list, and date alone decides: the ten articles of the second
  // feed come first, and the change falls between places 9 and 10, counted from 0.
  expect(all.entries.map(({ feed }) => feed!.id).slice(8, 12)).toEqual([
    second!.id,
    second!.id,
    first!.id,
    first!.id,
  ]);
  expect([all.entries.length, all.isCut]).toEqual([200, true]);
  expect(await read({ mode: 'feeds', feedIds: [second!.id] })).toMatchObject({ isCut: false });
  // The newest 200 are asked for, and few of them are no advertisements.
  for (const entry of server.entries.slice(0, 150)) entry.title = '广告：限时优惠';
  const few = await read({ mode: 'all' });
  // Whether something was cut is settled before advertisements are taken out. A list shorter than
  // the cap is therefore no proof that it is complete.
  expect([few.entries.length < 200, few.isCut]).toEqual([true, true]);
  doubles.hosted.requests.length = 0;
  // No feeds chosen means no articles. A query without `feed_id` would bring those of all feeds,
  // so nothing may be asked at all.
  expect([await idsOf(), await idsOf([])]).toEqual([[], []]);
  expect(doubles.hosted.requests).toEqual([]);
});

test('a user orders his feeds', async () => {
  // The user already has the first of these feeds; the second is new to him.
  const [known, fresh] = ['short-films', 'foley-diary'].map(
    (name) => doubles.hosted.publishedFeeds.find(({ slug }) => slug === name)!,
  );
  const category = await ask('createCategory', { title: 'Sounds' });
  const id = category.success ? category.data.id : 0;
  expect(await ask('createCategory', { title: 'Sounds' })).toEqual({
    success: false,
    error: 'This category already exists.',
  });
  expect(await ask('addFeed', { feedUrl: fresh!.url, categoryId: id })).toEqual({
    success: true,
    data: { success: true },
  });
  const refused = { success: false, alreadyExists: true, error: 'Feed already exists' };
  expect(await ask('addFeed', { feedUrl: known!.url, categoryId: id })).toEqual(refused);
  // The same refusal can come as a bare 409 with another text. Both must look alike to the window,
  // which goes by `alreadyExists`.
  doubles.hosted.answer(proxy, { status: 409, json: { error_message: 'Conflict' } });
  expect(await ask('createFeed', { feed_url: known!.url, title: '' })).toEqual(refused);
  // The empty title is left out of the body.
  expect(doubles.hosted.seen(proxy).at(-1)!.json).toEqual({
    path: '/v1/feeds',
    method: 'POST',
    body: { feed_url: known!.url },
  });

  const feeds = await ask('getFeeds', undefined);
  const feed = feeds.success ? feeds.data.at(-1)! : undefined;
  expect(feed?.category).toEqual({ id, title: 'Sounds' });
  const renamed = await ask('updateFeed', { id: feed!.id, title: '拟音' });
  expect(renamed).toMatchObject({ success: true, data: { title: '拟音' } });
  // Deleting comes last, as the other two need the feed. The second attempt below then shows that
  // it is really gone.
  for (const name of ['refreshFeed', 'markFeedAsRead', 'deleteFeed'] as const) {
    expect(await ask(name, { id: feed!.id })).toMatchObject({ success: true });
  }
  expect(await ask('deleteFeed', { id: feed!.id })).toEqual({ success: false, error: 'Resource Not Found' });
  expect(await ask('deleteCategory', { id })).toMatchObject({ success: true });

  publish(['A']);
  const entryId = doubles.hosted.feedsOf().entries[0]!.id;
  expect(await ask('toggleBookmark', { entryId })).toEqual({ success: true, data: { starred: true } });
});

// `error` goes before `error_message`, and where the body is no JSON the status is named. The last
// case has no failing status: a login page of some network must not pass for an empty list.
test.each([
  [{ status: 502, json: { error: 'Upstream is gone', error_message: 'no' } }, 'Upstream is gone'],
  [{ status: 500, json: { error_message: 'Database error' } }, 'Database error'],
  [{ status: 503, body: '<html>' }, 'HTTP 503'],
  [{ body: '<html>Sign in to this network</html>' }, expect.stringMatching(/无法识别|makes no sense/)],
])('a server that answers %j', async (answer, error) => {
  doubles.hosted.answer(proxy, answer);
  expect(await ask('getEntries', {})).toEqual({ success: false, error });
});

test('an answer that stalls in its middle ends', async () => {
  doubles.hosted.answer(proxy, { body: halfAndSilence() });
  // Has to happen before the request starts, or its time limit would run on the real clock. Other
  // timers stay real, because the exchange with the double goes on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const answer = ask('getFeeds', undefined);
  // The clock may only be moved once the request has arrived; otherwise the limit might not be set
  // yet.
  await doubles.hosted.waitFor(proxy);
  await vi.advanceTimersByTimeAsync(30_000);
  vi.useRealTimers();
  expect(await answer).toEqual({
    success: false,
    error: 'Request timed out. The Miniflux proxy may not be deployed or is unavailable.',
  });
});

/**
 * The promise never settles, so the body stays open after half of its JSON.
 */
async function* halfAndSilence() {
  yield '[{"id":';
  await new Promise(() => undefined);
}

test.each(['short-films', 'virtual-stage', 'grading-room'])(
  'the feed %s is read at its address',
  async (name) => {
    const { url, title, articles } = doubles.hosted.publishedFeeds.find(({ slug }) => slug === name)!;
    const answer = await ask('getFeedEntries', { feedUrl: url, limit: 2 });
    expect(answer).toMatchObject({
      success: true,
      data: { feedTitle: title, entries: articles.slice(0, 2).map((article) => ({ title: article.title })) },
    });
    const [entry] = (answer.success && answer.data.entries) || [];
    // Neither tags nor entities may be left in the description, and it is cut to a preview.
    expect(entry).toMatchObject({
      author: '许听澜',
      link: `https://${name}.example.com/articles/1`,
      description: expect.stringMatching(/^[^<&]{100,300}$/),
    });
    // Dates in feeds may be written in whole seconds, so a fraction can be missing.
    expect(Math.abs(Date.parse(entry!.pubDate!) / 1000 - articles[0]!.time)).toBeLessThan(1);
  },
);

// The first case hides a script with a bare `<` in escaped text, which must not end the removal
// early. In the second the item stands beside the channel and not inside it.
test.each([
  [
    'atom',
    '<atom:feed xmlns:atom="a"><atom:title>Sea</atom:title><atom:entry><atom:title>One</atom:title><atom:link href="l"/>',
    '<atom:content>&lt;style&gt;p > a {}&lt;/style&gt;&lt;script&gt;if (a&lt;b) go()&lt;/script&gt;Text</atom:content></atom:entry></atom:feed>',
  ],
  [
    'rss',
    '<rdf:RDF xmlns:rdf="r" xmlns:rss="s"><rss:channel><rss:title>Sea</rss:title></rss:channel>',
    '<rss:item><rss:title>One</rss:title><rss:link>l</rss:link><rss:description>Text</rss:description></rss:item></rdf:RDF>',
  ],
])('a feed that writes "%s:" before its elements is read, without its scripts', async (name, ...parts) => {
  doubles.hosted.answer({ path: `/${name}` }, { body: parts.join('') });
  expect(await ask('getFeedEntries', { feedUrl: `${doubles.hosted.url}/${name}`, limit: 2 })).toMatchObject({
    data: { feedTitle: 'Sea', entries: [{ title: 'One', link: 'l', description: 'Text' }] },
  });
});

test('titles show what their writers meant, and whole pictures in a description do not fill it', async () => {
  const item = (title: string, description: string) =>
    `<item><title>${title}</title><description>${description}</description></item>`;
  // The picture stands before the words. If the text were shortened before tags are removed,
  // nothing but its data would remain.
  const picture = `&lt;img src="data:image/png;base64,${'A'.repeat(300_000)}"&gt;`;
  // The feed's title is escaped twice: `&amp;amp;` becomes `&amp;` and then `&`. The CDATA title
  // loses its tags but keeps the single `<`. The second item is empty and is skipped without
  // counting towards the limit of 2, so the third still appears.
  const body = `\n<rdf:RDF xmlns:rdf="r"><channel><title>A &amp;amp; B&#8217;s</title></channel>
${item('<![CDATA[Tom &amp; <b>J</b>erry: 1 < 2]]>', `${picture}&lt;p&gt;One&lt;/p&gt;&lt;p&gt;Two&amp;hellip;`)}${item(' ', '')}${item('', 'x')}`;
  doubles.hosted.answer({ path: '/old' }, { body });
  const preview = await ask('getFeedEntries', { feedUrl: `${doubles.hosted.url}/old`, limit: 2 });
  expect(preview).toMatchObject({
    data: {
      feedTitle: 'A & B’s',
      entries: [
        { title: 'Tom & Jerry: 1 < 2', description: 'One Two…', link: '', pubDate: null },
        { title: '', description: 'x' },
      ],
    },
  });
});

// The web page has a title like a feed, and that must not be enough.
test.each([
  ['a web page', { body: '<!doctype html><html><title>Blog</title><p>Hello<br></html>' }],
  ['something else', { json: { items: [] } }],
])('%s is no feed', async (_, answer) => {
  doubles.hosted.answer({ path: '/blog' }, answer);
  const preview = await ask('getFeedEntries', { feedUrl: `${doubles.hosted.url}/blog` });
  expect(preview).toMatchObject({
    success: false,
    error: expect.stringMatching(/No valid feeds|未找到有效/),
  });
});

test('the recommended feeds come without an account; the others say what is missing', async () => {
  await supabaseAuthService.logout();
  const answer = await ask('discoverFeeds', undefined);
  expect(answer).toMatchObject({ success: true, data: { categories: ['影像', '声音', '编剧', '广告'] } });
  expect(answer.success && answer.data.feeds[0]).toMatchObject({ category: '影像', qty: 12_840, icon: '' });
  // The code lets a window tell a missing login from other failures without reading the text.
  expect(await ask('getEntries', {})).toEqual({
    success: false,
    code: SIGNED_OUT,
    error: 'Not authenticated with Supabase. Please log in.',
  });
  await signIn();
});

/**
 * The defaults are awkward on purpose: spaces around the name, a blank prompt and a broken number
 * of days.
 */
const task = (changes: Partial<ScheduledTask> = {}): ScheduledTask => ({
  id: 't',
  type: 'inspiration-summary',
  name: ' 早报 ',
  enabled: true,
  cron: '0 8 * * *',
  prompt: ' ',
  config: { scope: { mode: 'all' }, lookback: { value: 1.7, unit: 'days' } },
  lastRunAt: null,
  nextRunAt: null,
  createdAt: 0,
  updatedAt: 0,
  reportCount: 0,
  ...changes,
});
const run = (changes?: Partial<ScheduledTask>, handler = inspirationSummaryHandler) =>
  handler.run({ task: task(changes), runId: 'r', signal: new AbortController().signal });

test('the chat model writes a report of the last day', async () => {
  // Must run before the model is set below, since the setting then stays.
  await expect(run()).rejects.toThrow('No chat model configured');
  await updateSettings((settings) => ({ ...settings, newApi: { ...settings.newApi, chatModel: 'chat-1' } }));
  publish(['灯塔', '']);
  // This article is 25 hours old. It falls outside one day but inside 1.7 days, so it would show
  // up if the fraction were counted.
  doubles.hosted.feedsOf().add({ title: 'Old', published_at: new Date((NOW - 90_000) * 1000).toISOString() });
  const [first] = doubles.hosted.feedsOf().entries;
  // With white space folded, 99 pairs and an `x` fill 199 units, and the next letter takes two. A
  // cut after 200 units would go through its middle. The long class must not use up the summary
  // either.
  first!.content = `<p><img class="${'a'.repeat(200)}">${'光 \n'.repeat(99)}x\u{1F98A}${'x'.repeat(50)}`;
  // A blank prompt counts as none, so the standard one is expected as the system message.
  doubles.gateway.chat.reply(
    { system: translateMain('inspiration.dailyReports.prompt'), last: /^共 2 篇文章：\n\n1\. \[/ },
    { text: '# 今天' },
  );

  const { entryCount, report } = await run();
  expect(entryCount).toBe(2);
  expect(report).toMatchObject({
    title: expect.stringMatching(/^\d{4}-\d\d-\d\d 早报$/),
    contentMd: '# 今天',
    sources: [{ title: '灯塔' }, { title: expect.stringContaining('https://') }],
  });
  // The 1.7 days are rounded down to one.
  expect(report!.periodEnd - report!.periodStart).toBe(24 * 3_600_000);
  const asked = doubles.gateway.seen({ path: '/v1/chat/completions' }).at(-1)!.body.toString();
  expect(asked).toContain('摘要: 光 光');
  // Half a letter would make the whole request unreadable for some gateways.
  expect(asked).not.toMatch(/\\ud[89ab]/i);
});

test('a report that had no room for all articles says how far it goes back', async () => {
  // Noon in UTC is the same day from UTC-12 to just before UTC+12, so the expected date does not
  // hang on the local zone there.
  const [newest, oldest] = ['2027-01-03T12:00:00Z', '2026-12-24T12:00:00Z'];
  const entries = [newest, oldest].map((published_at) => ({ title: 'A', url: 'u', published_at }));
  const completeChat = vi.fn(async () => '# 今天');
  const write = async (isCut: boolean) => {
    const fetchAllInWindow = async () => ({ entries: entries as InspirationEntry[], isCut });
    const options = { fetchAllInWindow, completeChat, resolveChatModel: async () => 'chat-1' };
    return (await run({}, createInspirationSummaryHandler(options))).report?.contentMd;
  };
  // The articles are the same both times; `isCut` alone brings the note, not the age of the
  // oldest.
  expect(await write(false)).toBe('# 今天');
  expect(await write(true)).toMatch(/^> .*2026-12-24.*\n\n# 今天$/);
  // The model is told the shorter period, too, so that its text does not claim more.
  expect(completeChat.mock.lastCall).toContainEqual(expect.stringContaining('2026-12-24 以来'));
});

test('nothing new is a report, too, and costs nothing', async () => {
  publish([]);
  const completeChat = vi.fn();
  const { entryCount, report } = await run({ name: '' }, createInspirationSummaryHandler({ completeChat }));
  expect([entryCount, report?.contentMd]).toEqual([0, '本周期内没有新的 RSS 文章。']);
  expect(report?.title).toMatch(/ 灵感日报$/);
  expect(completeChat).not.toHaveBeenCalled();
});

test('a computer that has just woken up waits for its network, but not for a user who signed out', async () => {
  publish([]);
  const handler = createInspirationSummaryHandler({ pauseMs: 1 });
  // Two failures in a row, a broken connection and a 503; the third attempt reaches the ordinary
  // server.
  doubles.hosted.answer(proxy, { reset: true }, { status: 503 });
  expect((await run({}, handler)).entryCount).toBe(0);

  // The session has run out in the meantime.
  doubles.hosted.sessionSeconds = 0;
  // This session has expired as soon as it is given, so the next run has to renew it first. The
  // renewed one lasts an hour again.
  await signIn();
  doubles.hosted.sessionSeconds = 3600;
  // Here the renewal fails twice. That must count as a network not yet ready and not as a user who
  // signed out.
  doubles.hosted.answer({ path: '/auth/v1/token' }, { reset: true }, { status: 502, body: '<html>' });
  expect((await run({}, handler)).entryCount).toBe(0);

  await supabaseAuthService.logout();
  await expect(run()).rejects.toThrow('Not authenticated');
  await signIn();
});
