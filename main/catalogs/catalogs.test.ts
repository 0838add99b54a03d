/*
 * Runs the catalog, account and storage handlers together against local doubles, asking them as a
 * window would. Tests fill the hosted tables, send a request and compare the whole answer,
 * including what failure looks like. The doubles and their tables are shared: the prompts set up
 * at the start serve the first test and are replaced by the second, so the order of these two
 * matters. Some tests sign out, and the sign-in before each test restores the session.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { ask, dataOf } from '../../tests/askAsWindow';
import { type Doubles, startDoubles } from '../../tests/doubles';
import { registerOssHandlers, registerSupabaseHandlers } from '../account';
import {
  registerAnnouncementHandlers,
  registerCanvasShareHandlers,
  registerHomeBannerHandlers,
  registerMiniClassroomHandlers,
  registerPromptHandlers,
} from '.';
import { AnnouncementService } from './AnnouncementService';

let doubles: Doubles;
const signIn = () => ask('account:supabaseLogin', { email: 'anna@doubles.test', password: 'correct horse' });

beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  for (const method of ['warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  registerSupabaseHandlers();
  registerPromptHandlers();
  registerOssHandlers();
  // The program's version is fixed so that the version limits in the announcement test have a
  // known outcome.
  registerAnnouncementHandlers(new AnnouncementService(() => '1.10.0'));
  registerHomeBannerHandlers();
  registerMiniClassroomHandlers();
  registerCanvasShareHandlers();

  const prompt = { content: 'a cat', language: 'en', category_id: 1, featured: false, author_name: 'Li' };
  // Ids run from 41 down to 1, so a first page starting with id 1 shows that the listing sorts.
  // With 20 to a page, 41 prompts make two full pages and one with a single prompt.
  const prompts = Array.from({ length: 41 }, (_, i) => ({
    ...prompt,
    id: 41 - i,
    title: `Prompt ${41 - i}`,
  }));
  doubles.hosted.table('categories').set([{ id: 1, name: 'Pets' }]);
  // Prompt 50 points to a category that does not exist. Listings leave it out, which keeps their
  // total at 41, while a lookup by id finds it.
  doubles.hosted
    .table('prompt_gallery')
    .set([...prompts, { ...prompt, id: 50, title: 'Lost', category_id: 9 }]);
});
beforeEach(async () => {
  await signIn();
});
afterAll(async () => {
  await ask('account:supabaseLogout');
  expect(doubles.leaks()).toEqual([]);
  await doubles.stop();
});

test('the gallery is read page by page', async () => {
  // A negative page is raised to 0. After it, 20 of 41 prompts have been given, so there are more.
  expect(await ask('prompts:list', { page: -3 })).toMatchObject({
    data: { page: 0, total: 41, hasMore: true, items: { length: 20, 0: { id: 1, categoryName: 'Pets' } } },
  });
  // Page 2 starts at offset 40 and holds one prompt. Columns absent from the row come out as an
  // empty text or list.
  expect(await ask('prompts:list', { page: 2 })).toMatchObject({
    data: { hasMore: false, items: [{ id: 41, author: { name: 'Li', link: '' }, media: [] }] },
  });
  // Offset 180 is past the end; the total must still come from the backend's count, since there
  // are no rows to count.
  expect(await ask('prompts:list', { page: 9 })).toMatchObject({
    data: { total: 41, items: [], hasMore: false },
  });
  // Category 0 is a filter that matches nothing, not a missing filter.
  expect(await ask('prompts:list', { categoryId: 0 })).toMatchObject({ data: { total: 0, items: [] } });
  expect(await ask('prompts:search', { query: ' Prompt 12 ', page: 0 })).toMatchObject({
    data: { total: 1 },
  });
  // 'Prompt 1' is found in the titles 1 and 10 to 19, which makes 11; the page of 5 leaves more to
  // read.
  expect(await ask('prompts:search', { query: 'Prompt 1', pageSize: 5 })).toMatchObject({
    data: { total: 11, hasMore: true, items: { length: 5 } },
  });
  // With no category to join, the name falls back to the default text.
  expect(await ask('prompts:getById', { id: 50 })).toMatchObject({
    data: { title: 'Lost', categoryName: '默认' },
  });
  // An unknown id is a successful answer with null, not a failure.
  expect(await ask('prompts:getById', { id: 99 })).toEqual({ success: true, data: null });
});

test('all prompts are all, though the backend gives a thousand at once', async () => {
  const table = doubles.hosted.table('prompt_gallery');
  const prompt = { content: 'a cat', language: 'en', category_id: 1, featured: true, title: 'Cat' };
  // 1200 rows do not fit in one answer of a thousand, so both channels must read on. All rows are
  // featured, which lets the same length serve for both.
  table.set(Array.from({ length: 1200 }, (_, id) => ({ ...prompt, id })));
  for (const channel of ['prompts:getAll', 'prompts:getFeatured'] as const) {
    expect(await ask(channel, {})).toMatchObject({ success: true, data: { length: 1200 } });
  }
});

test('signed out, the gallery and the storage say so without asking the backend', async () => {
  // Counted before signing out and compared at the end: an equal count shows that the refusals
  // came without a request to these paths.
  const before = doubles.hosted.seen({ path: /prompt|functions/ }).length;
  await ask('account:supabaseLogout');
  const channels = ['prompts:list', 'prompts:search', 'prompts:getAll', 'prompts:getCategories'] as const;
  for (const channel of channels) {
    expect(await ask(channel, {})).toEqual({ success: false, error: 'Sign in to browse prompts' });
  }
  expect(await ask('oss:getStsToken')).toEqual({
    success: false,
    error: '这一步要用到云存储：请先登录，再试一次',
  });
  // This channel gives the bare value, without the success wrapper of the others.
  expect(await ask('miniClassroom:getData')).toBeNull();
  expect(doubles.hosted.seen({ path: /prompt|functions/ })).toHaveLength(before);
});

test('no secret of the account reaches a window', async () => {
  const answers = [
    await signIn(),
    await ask('account:supabaseGetSession'),
    await ask('oss:getStsToken'),
    await ask('oss:testConnection'),
  ];
  expect(answers).toMatchObject([
    { data: { user: { name: 'Anna' } } },
    { data: { loggedIn: true } },
    { data: { expiration: expect.any(String) } },
    { success: true, message: 'Connected to bucket "tessaloom-doubles" in oss-doubles-1' },
  ]);
  // The answers are searched as one JSON text, so a match is found at any depth and under any key.
  expect(JSON.stringify(answers)).not.toMatch(/access-|refresh-|sts-|secret/i);
});

test('announcements are for now and for this version; without the backend there are none', async () => {
  const now = '2026-05-01T12:00:00.000Z';
  // Only `Date` is faked. Timers stay real, so requests that wait on them can still finish.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(now) });
  const row = (id: string, more: object) => ({ id, enabled: true, sort_order: 1, ...more });
  // Both time limits are tested at the exact moment: publishing at `now` counts as out, expiring
  // at `now` counts as over. Version 1.4.0 is below 1.10.0 by number, though it would sort above
  // it as text, and the two-part '1.4' leaves its announcement out.
  doubles.hosted
    .table('announcements')
    .set([
      row('off', { enabled: false }),
      row('always', { sort_order: 2 }),
      row('just out', { publish_at: now }),
      row('just over', { expires_at: now }),
      row('old program', { min_app_version: 'v1.4.0' }),
      row('new program', { min_app_version: '1.11.0' }),
      row('unreadable', { min_app_version: '1.4' }),
    ]);
  const active = await dataOf(ask('announcement:getActive'));
  vi.useRealTimers();
  expect(active.map(({ id }) => id)).toEqual(['just out', 'old program', 'always']);
  // A failing backend looks the same as having no announcements: success with an empty list.
  doubles.hosted.fail({ path: '/rest/v1/announcements' }, { status: 500, body: 'down' });
  expect(await ask('announcement:getActive')).toEqual({ success: true, data: [] });
});

test('banners open only what the program has; courses stand below their category', async () => {
  // The targets differ in whether the program knows them: 'settings' becomes null but its banner
  // stays. Order follows `sort_order`, not the order of the rows.
  doubles.hosted.table('home_banners').set([
    { id: 'a', title: 'A', link_target: 'settings', sort_order: 2 },
    { id: 'b', title: 'B', link_target: 'asr-tool', sort_order: 1 },
  ]);
  expect(await ask('homeBanner:getActive')).toMatchObject({
    data: [
      { id: 'b', linkTarget: 'asr-tool' },
      { id: 'a', linkTarget: null },
    ],
  });
  doubles.hosted.table('course_categories').set([
    { id: 'c1', name: 'Start' },
    { id: 'c2', name: 'Empty' },
  ]);
  // Course 2 names a category that is not there and appears nowhere; the category without courses
  // stays, with an empty list.
  doubles.hosted.table('courses').set([
    { id: '1', category_id: 'c1' },
    { id: '2', category_id: 'gone' },
  ]);
  expect(await ask('miniClassroom:getData')).toMatchObject({
    categories: [{ courses: [{ id: '1' }] }, { courses: [] }],
  });
});

test('an author sees all of their own shares, the newest first, and nobody sees them signed out', async () => {
  const share = (id: string, more: object) => ({
    id,
    user_id: doubles.hosted.user.id,
    title: id,
    category_id: 1,
    cover_oss_key: `covers/${id}.mp4`,
    cover_media_type: 'video',
    node_count: 3,
    review_status: 'pending',
    reject_reason: null,
    submitted_at: '2026-05-01T00:00:00Z',
    ...more,
  });
  doubles.hosted.table('canvas_template_categories').set([{ id: 1, name: 'Ads' }]);
  // Rows stand oldest first to show that the answer is sorted. The other user's share is approved,
  // yet it does not belong in this list.
  doubles.hosted
    .table('canvas_template_shares')
    .set([
      share('old', { review_status: 'rejected', reject_reason: 'Too dark' }),
      share('new', { submitted_at: '2026-06-01T00:00:00Z' }),
      share('of somebody else', { user_id: 'x', review_status: 'approved' }),
    ]);
  // The cover is a video, so its thumbnail address must ask for a snapshot.
  expect(await ask('canvasShare:listMine')).toMatchObject({
    data: [
      { id: 'new', categoryName: 'Ads', coverThumbnailUrl: expect.stringContaining('snapshot') },
      { id: 'old', rejectReason: 'Too dark' },
    ],
  });
  await ask('account:supabaseLogout');
  expect(await ask('canvasShare:listMine')).toEqual({ success: false, error: 'Sign in to view your shares' });
});

test('media on the web are read for pages that may not, from public addresses alone', async () => {
  const fetchMedia = (url: string) => ask('canvasShare:fetchArrayBuffer', url);
  doubles.files.put('/song.mp3', Buffer.from('la la'));
  const song = await dataOf(fetchMedia('http://files.doubles.test/song.mp3'));
  expect(Buffer.from(song).toString()).toBe('la la');
  // Three separate refusals: an address in a private network, a file the server does not have, and
  // a scheme other than HTTP(S).
  const refused = ['http://10.0.0.1/song.mp3', 'http://files.doubles.test/none.mp3', 'file:///etc/passwd'];
  for (const url of refused) expect(await fetchMedia(url)).toMatchObject({ success: false });
});
