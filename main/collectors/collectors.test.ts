import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { launch, type Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CollectDestination, CollectJobProgress, CollectJobResult } from '../../common/collectors';
import { app } from '../../platform/desktop';
import { findBrowser } from '../../platform/desktop/browser/findBrowser';
import { ask, makeWindow } from '../../tests/askAsWindow';
import { broadcast, type Doubles, film, picture, startDoubles } from '../../tests/doubles';
import { browserArgsFor } from '../../tests/doubles/siteRules';
import { likesOf } from '../../tests/doubles/socialSites';
import { makeProject, readText } from '../../tests/projects';
import { FfmpegService, runFfmpeg } from '../media';
import { getProjectDir } from '../projects';
import { mcpServerManager } from '../toolServers';
import { registerChannelsDownloadHandlers, runSocialDownload } from '.';
import { biliDownloadService } from './platforms/bilibili';
import { channelsDownloadService } from './platforms/channels';
import { douyinDownloadService } from './platforms/douyin';
import { ksDownloadService } from './platforms/kuaishou';
import { xhsDownloadService } from './platforms/xhs';

// The page scripts run in a real browser, on small pages with the bones of the platforms' own.

vi.mock('./pause', async (original) => ({
  ...(await original<typeof import('./pause')>()),
  pause: () => new Promise((resolve) => setTimeout(resolve, 5)),
}));

let doubles: Doubles;
let browser: Awaited<ReturnType<typeof launch>>;
let page: Page;
let image: string;
let clip: string;

beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  vi.spyOn(app, 'folder').mockReturnValue(join(import.meta.dirname, '../../resources'));
  browser = await launch({
    executablePath: findBrowser(),
    args: [...browserArgsFor(doubles), ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])],
  });
  page = await browser.newPage();
  const media = (path: string, content: Buffer) => {
    doubles.secureFiles.put(path, content);
    return `https://media.doubles.test${path}`;
  };
  image = media('/a.jpg', await picture('1024x1024', 'a', 'jpeg'));
  clip = media('/a.mp4', await film());
  await makeProject();
  registerChannelsDownloadHandlers();
  vi.spyOn(mcpServerManager, 'waitForServer').mockResolvedValue('connected');
  vi.spyOn(mcpServerManager, 'callTool').mockImplementation(async (_server, tool, args) => {
    const { url, code } = args as { url: string; code: string };
    if (tool === 'navigate') await page.goto(url);
    const value = tool === 'inject_script' ? await page.evaluate(`(async function () {${code}\n})()`) : [];
    return { content: [{ type: 'text', text: JSON.stringify(value) }] };
  });
});
afterAll(async () => {
  await browser.close();
  await doubles.stop();
});
beforeEach(() => {
  doubles.socialSites.posts.clear();
  doubles.socialSites.isSignedIn = true;
});

const noteId = (number: number) => `65a0b0c0d0e0f0a0b0c0${number.toString(16).padStart(4, '0')}`;
const awemeId = (number: number) => `730000000000000${number.toString().padStart(4, '0')}`;

/** What the export file of a project says of its posts. */
const recordsOf = (path: string): { errors: string[]; [field: string]: unknown }[] =>
  JSON.parse(readText('p1', path));

test('a profile is read to the wished length, though its cards come and go', async () => {
  const { socialSites } = doubles;
  for (let number = 1; number <= 60; number++) socialSites.put(noteId(number), `Note ${number}`);
  const userId = 'https://www.xiaohongshu.com/user/profile/5f00?xsec=1';
  const notes = await xhsDownloadService.collectNotes({ mode: 'user-posted', userId, limit: 50 });
  expect(notes.map(({ title }) => title)).toEqual(
    Array.from({ length: 50 }, (_, index) => `Note ${index + 1}`),
  );
  expect(notes[0]).toMatchObject({ noteId: noteId(1), xsecToken: `t${noteId(1)}`, author: 'Ann' });
  socialSites.isSignedIn = false;
  await expect(xhsDownloadService.collectNotes({ mode: 'user-posted', userId })).rejects.toThrow('登录');
});

test('two platforms at once: every post keeps its own figures, and says what it lacks', async () => {
  const { socialSites } = doubles;
  const [notes, awemes] = [noteId, awemeId].map((name) => [1, 2, 3, 4].map(name)) as [string[], string[]];
  for (const id of [...notes, ...awemes]) socialSites.put(id, `Post ${id}`, image, image);
  socialSites.put(notes[1]!, 'In part', image, 'https://example.com/a.jpg');
  socialSites.put(notes[2]!, 'Words alone');
  socialSites.posts.delete(notes[3]!);
  const wish = { projectId: 'p1', limit: 20, mode: 'links' };
  const [xhs, douyin] = await Promise.all([
    runSocialDownload({ ...wish, platform: 'xhs', noteIds: notes }),
    runSocialDownload({ ...wish, platform: 'douyin', awemeIds: awemes }),
  ]);

  expect(douyin).toMatchObject({ success: true, failed: [] });
  expect(douyin.downloaded.map(({ paths }) => paths.length)).toEqual([2, 2, 2, 2]);
  expect(xhs.downloaded.map(({ id, paths }) => [id, paths.length])).toEqual([
    [notes[0], 2],
    [notes[1], 1],
  ]);
  expect(xhs).toMatchObject({
    success: false,
    failed: [{ id: notes[3], error: expect.stringContaining('作品不存在') }],
  });
  const records = recordsOf('assets/meta/xhs/notes.json');
  expect(records.map(({ downloadStatus }) => downloadStatus)).toEqual([
    'success',
    'partial',
    'skipped',
    'failed',
  ]);
  expect(records[1]!.errors).toEqual(['image: Unsupported media host: example.com']);
  expect(records[0]).toMatchObject({
    collectCount: 12_000,
    comments: { items: [{ content: `On ${notes[0]}` }] },
  });
  for (const [field, list] of [
    ['noteId', records.slice(0, 3)],
    ['awemeId', recordsOf('assets/meta/douyin/awemes.json')],
  ] as const) {
    expect(list.map(({ likeCount }) => likeCount)).toEqual(list.map((post) => likesOf(String(post[field]))));
  }
});

test('a file for signed-in visitors comes through their page; older lists of the folder stay', async () => {
  const { socialSites, secureFiles } = doubles;
  socialSites.put(noteId(7), `By\nthe sea: $& ${'海'.repeat(90)}`, image);
  const folder = mkdtempSync(join(tmpdir(), 'chosen-'));
  const heard: CollectJobProgress[] = [];
  const start = async () => {
    const notes = await xhsDownloadService.collectNotes({
      mode: 'links',
      linksText: `73 【小红书】😆 AbCdEf ${socialSites.url}/x https://www.xiaohongshu.com/explore/${noteId(7)}?xsec_token=T，复制`,
    });
    const ended = new Promise<CollectJobResult>((resolve) => {
      const window = makeWindow((channel, payload) => {
        if (channel === 'xhs-download:onProgress') heard.push(payload as CollectJobProgress);
        else resolve((payload as { result: CollectJobResult }).result);
      });
      void xhsDownloadService.startUserDirectoryJob(notes, folder, window);
    });
    return ended;
  };
  const isDirect = { path: '/a.jpg', headers: { range: /./ } };
  secureFiles.answer(isDirect, { status: 403 });
  const inPage = { headers: { 'access-control-allow-origin': '*', 'content-type': 'image/png' } };
  secureFiles.answer(
    { path: '/a.jpg' },
    ...[inPage, inPage].map((more) => ({ ...more, body: Buffer.alloc(600) })),
  );
  expect((await start()).downloaded[0]!.paths[0]).toMatch(/2023-11-14_Ann_By the sea_ \$& 海+_1\.png$/);
  expect(heard.at(-1)).toMatchObject({ phase: 'done', current: 1, success: 1 });
  await start();
  expect(
    readdirSync(folder)
      .filter((name) => name.endsWith('.json'))
      .sort(),
  ).toEqual(['download-result.json', 'download-result_2.json', 'notes.json', 'notes_2.json']);
  expect(readdirSync(folder).every((name) => Buffer.byteLength(name) < 255)).toBe(true);
});

test('picture and sound of a video are joined; where one is refused, the next quality is tried', async () => {
  const { socialSites, secureFiles } = doubles;
  socialSites.put('BV1xx411c7mD', 'Sea', clip, clip);
  secureFiles.answer({ path: '/a.mp4' }, { status: 403, times: 2 });
  const request = { projectId: 'p1', limit: 1, mode: 'links', linksText: 'bv1xx411c7mD' } as const;
  const result = await runSocialDownload({ ...request, platform: 'bilibili' });
  const path = `assets/videos/bili/2023-11-14_Ann_Sea_P1.mp4`;
  expect(result).toEqual({
    success: true,
    downloaded: [{ id: 'BV1xx411c7mD_p1', title: 'Sea P1', paths: [path] }],
    failed: [],
    skipped: 0,
  });
  expect(readFileSync(join(getProjectDir('p1'), path)).length).toBeGreaterThan(1000);
  expect(readdirSync(tmpdir()).filter((name) => name.startsWith('tessaloom-bili-'))).toEqual([]);
});

test('a field that a model has filled in with nothing hides no other', async () => {
  const collect = vi.spyOn(biliDownloadService, 'collectItems').mockResolvedValueOnce([]);
  const fields = { favoriteId: '', collectsId: '42', profileUrl: ' ', userId: '7', keyword: '' };
  const wish = { platform: 'bilibili', mode: 'favorites', projectId: 'p1', limit: 1, ...fields } as const;
  await expect(runSocialDownload(wish)).rejects.toThrow();
  expect(collect.mock.calls[0]![0]).toMatchObject({ favoriteId: '42', profileInput: '7' });
  collect.mockRestore();
});

test('what an agent has begun ends with its call; a window is told that somebody else is at work', async () => {
  const { socialSites, secureFiles } = doubles;
  for (const id of ['A1b2C3d4', 'E5f6G7h8']) socialSites.put(id, id, clip);
  // The film begins, and never ends.
  const body = (async function* () {
    yield Buffer.alloc(20_000);
    await new Promise(() => undefined);
  })();
  secureFiles.answer({ path: '/a.mp4' }, { body });
  const call = new AbortController();
  const linksText =
    '看看 A1b2C3d4 和 https://weixin.qq.com/sph/E5f6G7h8，还有 https://weixin.qq.com/sph/gone1';
  const wish = { platform: 'channels', mode: 'links', linksText, projectId: 'p1', limit: 20 } as const;
  const before = secureFiles.seen({ path: '/a.mp4' }).length;
  const ended = runSocialDownload(wish, { abortSignal: call.signal });
  await secureFiles.waitFor({ path: '/a.mp4' }, before + 1);
  const { items } = await channelsDownloadService.collectItems({ mode: 'links', linksText: 'A1b2C3d4' });
  const destination = { type: 'user-directory', directory: tmpdir() } as const;
  const start = (to: CollectDestination) => ask('channels-download:start', { items, destination: to });
  expect(await start(destination)).toMatchObject({ error: 'JOB_ALREADY_RUNNING' });
  expect(await start({ type: 'project', projectId: 'p1' })).toMatchObject({ success: false });
  call.abort();
  expect(await ended).toMatchObject({
    success: false,
    downloaded: [],
    failed: [
      { id: expect.stringContaining('gone1'), error: '链接已失效' },
      { id: 'A1b2C3d4', error: 'Cancelled' },
    ],
  });
  expect(readdirSync(join(getProjectDir('p1'), 'assets/videos/channels'))).toEqual([]);
});

test('a film of Kuaishou; without a sign-in there the user is asked for it', async () => {
  const { socialSites } = doubles;
  socialSites.put('3xabcdefghijklm', 'Sea', clip);
  const linksText =
    'https://www.kuaishou.com/short-video/3xabcdefghijklm?x=1#y kuaishou.com/short-video/3xabcdefghijklm';
  const [item, ...others] = await ksDownloadService.collectItems({ mode: 'links', linksText });
  expect(others).toEqual([]);
  expect(item).toMatchObject({
    preview: { title: 'Sea', author: 'Ann', photoType: 'video' },
    media: [{ type: 'video', url: clip }],
  });
  socialSites.isSignedIn = false;
  expect(await ksDownloadService.checkReady()).toMatchObject({
    ready: false,
    message: '请在 Chrome 登录快手',
  });
});

test('a post that is gone is named by its link as it was pasted', async () => {
  const { socialSites } = doubles;
  socialSites.put('3xabcdefghijklm', 'Sea', clip);
  const gone = 'https://www.kuaishou.com/short-video/3xgonegonegone';
  const linksText = `https://www.kuaishou.com/short-video/3xabcdefghijklm ${gone}`;
  await expect(ksDownloadService.collectItems({ mode: 'links', linksText })).rejects.toThrow(gone);
  await expect(
    douyinDownloadService.collectItems({ mode: 'links', linksText: awemeId(404) }),
  ).rejects.toThrow(awemeId(404));
});

test('one post without its author costs no other', async () => {
  const { socialSites } = doubles;
  const [lost, own] = [awemeId(1), awemeId(2)];
  const aweme_list = [
    { aweme_id: lost, desc: 'Lost', author: null, images: null, video: null },
    { aweme_id: own, desc: 'Own', author: { nickname: 'Ann' } },
  ];
  socialSites.answer({ path: '/aweme/v1/web/mix/aweme/' }, { json: { status_code: 0, aweme_list } });
  const mixUrl = 'https://www.douyin.com/collection/7300000000000000001';
  const found = await douyinDownloadService.collectItems({ mode: 'mix', mixUrl });
  expect(found.map(({ awemeId, author }) => [awemeId, author])).toEqual([
    [lost, 'unknown'],
    [own, 'Ann'],
  ]);
});

test.each([
  [200, '请先在 Chrome 登录该平台'],
  [502, 'HTTP 502'],
])('a web page with status %i in place of data', async (status, reason) => {
  const { socialSites } = doubles;
  const headers = {
    'access-control-allow-origin': 'https://www.bilibili.com',
    'access-control-allow-credentials': 'true',
  };
  for (const match of [
    { path: '/aweme/v1/web/aweme/detail/' },
    { path: '/x/web-interface/view' },
    { body: { operationName: 'visionVideoDetail' } },
  ]) {
    socialSites.answer(match, { status, headers, body: '<!doctype html><title>Sign in</title>' });
  }
  const linksText = 'https://www.kuaishou.com/short-video/3xabcdefghijklm';
  const collecting = [
    () => douyinDownloadService.collectItems({ mode: 'links', linksText: awemeId(1) }),
    () => ksDownloadService.collectItems({ mode: 'links', linksText }),
    () => biliDownloadService.collectItems({ mode: 'links', linksText: 'BV1xx411c7mD' }),
  ];
  for (const collect of collecting) await expect(collect()).rejects.toThrow(reason);
});

test('a film of Kuaishou is there without its cover', async () => {
  const cover = { type: 'cover' as const, url: 'https://media.doubles.test/gone.jpg', rawUrl: '' };
  const preview = { title: 'Sea', author: 'Ann', detailUrl: '', photoType: 'video' as const };
  const items = [
    {
      preview: { ...preview, photoId: 'film' },
      media: [cover, { type: 'video' as const, url: clip, rawUrl: '' }],
    },
    { preview: { ...preview, photoId: 'cover' }, media: [cover] },
  ];
  const { downloaded, failed } = await ksDownloadService.startProjectJob(items, 'p1');
  expect(downloaded).toEqual([
    { photoId: 'film', title: 'Sea', paths: ['assets/videos/kuaishou/unknown_Ann_Sea_2.mp4'] },
  ]);
  expect(failed).toMatchObject([{ photoId: 'cover' }]);
});

test('comments that the page never came to show are no empty list', async () => {
  const id = awemeId(9);
  doubles.socialSites.put(id, 'Sea', image);
  const navigating = { content: [{ type: 'text', text: '{"status":"navigating"}' }] };
  const real = vi.mocked(mcpServerManager.callTool).getMockImplementation()!;
  vi.mocked(mcpServerManager.callTool).mockImplementation(async (server, tool, args) =>
    tool === 'inject_script' ? navigating : real(server, tool, args),
  );
  const wish = { mode: 'comments', awemeIds: [id], projectId: 'p1', limit: 1 };
  const result = await runSocialDownload({ ...wish, platform: 'douyin' });
  vi.mocked(mcpServerManager.callTool).mockImplementation(real);
  expect(result).toMatchObject({ success: false, downloaded: [], failed: [{ id }] });
});

test('a live room is recorded to its end, from the hosts of the platform alone', async () => {
  const { socialSites, files } = doubles;
  const stream = join(doubles.home, 'live.flv');
  writeFileSync(join(doubles.home, 'a.mp4'), await film({ seconds: 12 }));
  await runFfmpeg(['-i', join(doubles.home, 'a.mp4'), '-c', 'copy', stream]);
  socialSites.put('42', 'Night', files.put('/live.flv', readFileSync(stream), 'video/x-flv'));
  const wish = { platform: 'douyin', mode: 'live', liveUrl: 'https://live.douyin.com/42?a=b' } as const;
  const record = () => runSocialDownload({ ...wish, projectId: 'p1', limit: 1 });
  expect(await record()).toMatchObject({
    success: false,
    failed: [{ id: '42', error: 'Unsupported media host: 127.0.0.1' }],
  });

  const services = process.env.TESSALOOM_SERVICES_FILE!;
  const own = join(doubles.home, 'own.json');
  const played = JSON.parse(readFileSync(services, 'utf8'));
  writeFileSync(own, JSON.stringify({ ...played, mediaHosts: { douyin: ['127.0.0.1'] } }));
  process.env.TESSALOOM_SERVICES_FILE = own;
  const paths = ['assets/videos/douyin/live/42.mp4'];
  expect(await record()).toMatchObject({ success: true, downloaded: [{ id: '42', title: 'Night', paths }] });
  expect((await record()).downloaded[0]?.paths).toEqual(['assets/videos/douyin/live/42_2.mp4']);

  // What there is when the user has had enough is what he wanted.
  const room = await broadcast(readFileSync(stream));
  socialSites.put('42', 'Night', room.url);
  const stop = new AbortController();
  const third = 'assets/videos/douyin/live/42_3.mp4';
  const recording = runSocialDownload({ ...wish, projectId: 'p1', limit: 1 }, { abortSignal: stop.signal });
  const file = join(getProjectDir('p1'), third);
  const length = () => new FfmpegService().getDuration(file).catch(() => 0);
  await expect.poll(length).toBeGreaterThan(0);
  stop.abort();
  expect(await recording).toMatchObject({ success: true, downloaded: [{ id: '42', paths: [third] }] });
  room.close();
  process.env.TESSALOOM_SERVICES_FILE = services;
});
