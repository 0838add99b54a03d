/*
 * Drives the Pexels and Giphy request handlers, the key pool and two agent tools against doubles
 * of the services. The doubles start once and the handlers are registered once for the whole run,
 * while the table of lent keys is filled anew before each test. A test sets up what a service or
 * file address answers, sends a request through `ask`, and then checks the answer, the request
 * that the double saw, or the files on disk.
 */
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { ZodType } from 'zod';
import type { PexelsPhotoPage, PexelsVideoPage } from '../../common/stock';
import { ask, dataOf } from '../../tests/askAsWindow';
import { clip, type Doubles, picture, startDoubles } from '../../tests/doubles';
import { getProjectDir } from '../projects';
import { createPexelsSelectPhotosTool, createSocialDownloadTool } from '../tools';
import { registerGiphyHandlers, registerPexelsHandlers } from '.';
import { MediaApiKeyPool } from './MediaApiKeyPool';

let doubles: Doubles;
beforeAll(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  registerPexelsHandlers();
  registerGiphyHandlers();
});
// Leaks are read while the doubles still run, but judged only after the stop, so that a failed
// expectation leaves nothing running.
afterAll(async () => {
  const leaks = doubles.leaks();
  await doubles.stop();
  expect(leaks).toEqual([]);
});

/**
 * Replaces the whole table instead of adding to it: what `beforeEach` lent is gone once a test
 * lends its own.
 */
function lend(...keys: { provider: string; api_key: string; enabled: boolean }[]) {
  doubles.hosted.table('media_api_keys').set(keys);
}
beforeEach(() => {
  lend(
    { provider: 'pexels', api_key: doubles.photos.key, enabled: true },
    { provider: 'giphy', api_key: doubles.gifs.key, enabled: true },
  );
});

test('the pool lends one of its enabled keys, and the same one from then on', async () => {
  // A pool of its own, because a pool holds on to the first key it finds and the handlers' pool
  // may already have one.
  const pool = new MediaApiKeyPool();
  // Each row is unfit for one reason alone: a blank key, a key that is not enabled, a key of
  // another provider.
  lend(
    { provider: 'pexels', api_key: '', enabled: true },
    { provider: 'pexels', api_key: 'withdrawn', enabled: false },
    { provider: 'giphy', api_key: 'another', enabled: true },
  );
  await expect(pool.getKey('pexels')).rejects.toThrow('No Pexels API key available in the pool');
  // The refusal before was not remembered: the same pool looks again and finds the new row.
  lend({ provider: 'pexels', api_key: 'first', enabled: true });
  expect(await pool.getKey('pexels')).toBe('first');
  // The table now holds only `second`, so `first` can come from nowhere but the pool's memory.
  lend({ provider: 'pexels', api_key: 'second', enabled: true });
  expect(await pool.getKey('pexels')).toBe('first');
});

test('searches and feeds answer a page, never more than the service allows', async () => {
  const found = { type: 'photo', query: '海', color: 'red', perPage: 100, page: 1 } as const;
  const page = (await ask('pexels:search', found)) as PexelsPhotoPage;
  // The 100 asked for are cut to 80 without an error.
  expect(page).toMatchObject({ perPage: 80, nextPage: null });
  expect(page.photos[0]).toMatchObject({ photographer: 'Li Wei', avgColor: '#808080' });
  // The last request seen is this one; the words and the colour must have reached the service
  // unchanged.
  expect(doubles.photos.seen({ path: '/v1/search' }).at(-1)?.query).toMatchObject({
    query: '海',
    color: 'red',
  });
  const films = (await ask('pexels:feed', { type: 'video', perPage: 2 })) as PexelsVideoPage;
  expect(films.nextPage).toContain('page=2');
  expect(films.videos.map(({ downloadUrl }) => downloadUrl)[1]).toMatch(/video-2\.mp4$/);

  // Giphy has its own bound: 100 becomes 50. The doubles number their pictures from 1, so after an
  // offset of 20 the first is `gif21`.
  const gifs = await ask('giphy:search', { query: 'cat', limit: 100, offset: 20 });
  expect(gifs).toMatchObject({ limit: 50, offset: 20, totalCount: 60 });
  expect(gifs.gifs[0]).toMatchObject({
    id: 'gif21',
    width: 1,
    downloadUrl: expect.stringMatching(/21\.gif$/),
  });
  // Without a limit in the request, 30 come back.
  expect((await ask('giphy:trending', {})).gifs).toHaveLength(30);
});

test('agents search the same way, for forty at most', async () => {
  const tool = createPexelsSelectPhotosTool();
  const schema = tool.inputSchema as ZodType;
  // Where the window's request is cut to size, the tool's schema refuses 100 outright.
  expect(schema.safeParse({ query: 'sea', perPage: 100 }).success).toBe(false);
  // Parsing fills in page 1 and 20 per page, so the tool must be given the parsed input. Of the 45
  // results the first 20 arrive.
  const page = await tool.execute(schema.parse({ query: 'sea' }), {} as never);
  expect(page).toMatchObject({ totalResults: 45, page: 1, perPage: 20 });
  expect(page.photos).toHaveLength(20);
});

test('the collector gets a whole request, which the user has approved', async () => {
  const download = vi.fn();
  const tool = createSocialDownloadTool(download);
  const schema = tool.inputSchema as ZodType;
  const request = { platform: 'douyin', mode: 'search', projectId: 'p1', searchFilters: { sort: 'new' } };
  // Each case spoils one field of a request that is otherwise valid, so a refusal can only be due
  // to that field.
  for (const wrong of [{ platform: 'forum' }, { projectId: '' }, { limit: 101 }, { noteIds: 'n1' }]) {
    expect(schema.safeParse({ ...request, ...wrong }).success).toBe(false);
  }
  await tool.execute(schema.parse(request) as never, {} as never);
  // The comparison is of the whole request: the filters pass through untouched, and the missing
  // limit has become 20.
  expect(download.mock.lastCall?.[0]).toEqual({ ...request, limit: 20 });
  // `execute` ran above without asking anybody; the tool only declares that approval is needed.
  expect(tool.requireApproval).toBe(true);
});

test('a film without an HD file offers its first one', async () => {
  const film = { id: 1, image: 'still.png', user: { name: 'Li', url: '' } };
  // The first film has an SD file only, the second no list of files at all. The second still stays
  // in the page, with an empty download address.
  const videos = [{ ...film, video_files: [{ quality: 'sd', link: 'sd.mp4' }] }, film];
  doubles.photos.answer({ path: '/v1/videos/search' }, { json: { videos } });
  const page = (await ask('pexels:search', { type: 'video', query: 'sea' })) as PexelsVideoPage;
  expect(page.videos.map(({ downloadUrl, thumbnailUrl }) => [downloadUrl, thumbnailUrl])).toEqual([
    ['sd.mp4', 'still.png'],
    ['', 'still.png'],
  ]);
});

test.each([
  ['photos', 401, 'Pexels API Key 无效。请在设置中检查。'],
  ['photos', 429, '搜索过于频繁，请稍后再试（配额将在 稍后 恢复）'],
  ['photos', 500, `Pexels API 请求失败 (500): ${'x'.repeat(200)}`],
  ['gifs', 403, 'Giphy API Key 无效。'],
  ['gifs', 429, '搜索过于频繁，请稍后再试'],
] as const)('%s that answer %i tell why', async (service, status, reason) => {
  // The body has 300 characters, of which the message for status 500 quotes the first 200.
  doubles[service].answer({}, { status, body: 'x'.repeat(300) });
  const search = service === 'photos' ? ask('pexels:feed', { type: 'photo' }) : ask('giphy:trending', {});
  // An `Error` is compared by its full message; a plain string would also match a part of it.
  await expect(search).rejects.toThrow(new Error(reason));
});

test('results that say too little are left out; what is no page of results is a failure', async () => {
  // `alt` is null and the photographer is missing, yet the photo is kept with empty texts. The one
  // with id 2 has no `src` and is dropped.
  const photo = { id: 1, src: { medium: 'a.jpg', original: 'b.jpg' }, alt: null };
  doubles.photos.answer({ path: '/v1/curated' }, { json: { photos: [photo, { id: 2 }] } });
  const page = await ask('pexels:feed', { type: 'photo' });
  expect(page).toMatchObject({
    totalResults: 0,
    nextPage: null,
    photos: [{ id: 1, alt: '', photographer: '' }],
  });
  // A missing list, no object at all, and a list that is a string: none of them may pass for an
  // empty page.
  for (const json of [{}, null, { photos: 'none' }]) {
    doubles.photos.answer({ path: '/v1/curated' }, { json });
    await expect(ask('pexels:feed', { type: 'photo' })).rejects.toThrow('无法识别');
  }
  // For Giphy even an empty `data` list is not enough when nothing else comes with it.
  doubles.gifs.answer({ path: '/v1/gifs/trending' }, { json: { data: [] } });
  await expect(ask('giphy:trending', {})).rejects.toThrow('无法识别');
});

test('an import keeps what it gets, one item after the other', async () => {
  const downloadUrl = doubles.files.put('/stock/film.mp4', clip);
  // One item with a dead address, one good one, and one whose address works but whose name leads
  // out of the folder.
  const items = [
    { id: 1, type: 'video' as const, downloadUrl: `${downloadUrl}.gone`, fileName: 'pexels_1.mp4' },
    { id: 2, type: 'video' as const, downloadUrl, fileName: 'pexels_2.mp4' },
    { id: 3, type: 'photo' as const, downloadUrl, fileName: '../3.jpg' },
  ];
  const folder = getProjectDir('p1');
  const path = join(folder, 'assets/videos/pexels_2.mp4');
  // As long as the project has no folder nothing is imported, and the import must not create that
  // folder itself.
  const gone = await dataOf(ask('pexels:import', { projectId: 'p1', items }));
  expect([gone.imported, existsSync(folder)]).toEqual([[], false]);
  mkdirSync(folder, { recursive: true });
  // The failure of the first item does not keep the second from being stored, and each failed item
  // is listed with its own reason.
  expect(await dataOf(ask('pexels:import', { projectId: 'p1', items }))).toEqual({
    imported: [{ id: 2, fileName: 'pexels_2.mp4', path }],
    failed: [
      { id: 1, fileName: 'pexels_1.mp4', error: '下载失败 (HTTP 404)' },
      { id: 3, fileName: '../3.jpg', error: 'Invalid file name' },
    ],
  });
  expect(readFileSync(path)).toEqual(clip);

  // A project id that is no plain name fails the request as a whole, not item by item.
  expect(await ask('pexels:import', { projectId: '../p1', items })).toEqual({
    success: false,
    error: 'Invalid project slug',
  });
  // The address ends in `.mp4` but delivers a web page, under the file name of the film stored
  // before. The item must fail, and the earlier film must keep its bytes.
  const signInPage = doubles.files.put('/stock/sign-in.mp4', Buffer.from('<html>Sign in</html>'));
  const again = { ...items[1]!, downloadUrl: signInPage };
  const { failed } = await dataOf(ask('pexels:import', { projectId: 'p1', items: [again] }));
  expect(failed).toHaveLength(1);
  expect(readFileSync(path)).toEqual(clip);

  const gif = {
    id: 'a',
    downloadUrl: doubles.files.put('/a.gif', await picture()),
    fileName: 'giphy_a.gif',
  };
  // Here a wrong project id is told per item, unlike the Pexels import above.
  const outside = await dataOf(ask('giphy:import', { projectId: '../..', items: [gif] }));
  expect(outside.failed).toHaveLength(1);
  await dataOf(ask('giphy:import', { projectId: 'p1', items: [gif] }));
  expect(existsSync(join(getProjectDir('p1'), 'assets/images/giphy_a.gif'))).toBe(true);
});
