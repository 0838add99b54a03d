/*
 * Checks when the user is asked about an agent's browser call and what that call looks like once
 * it is sent on. Both tests work on real files under a temporary home, with the projects "own" and
 * "other" to show that neither gains from the other. The steps of the first test build on each
 * other, as each allowed site stays stored until it is forgotten.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { RequestContext } from '../../../platform/agents';
import { asksForBrowser, withAgentsTab } from './agentsTab';
import { forgetAllowedSites } from './allowedSites';

process.env.HOME = mkdtempSync(join(tmpdir(), 'home-'));
const runIn = (projectId: string) => new RequestContext([['projectId', projectId]]);
const own = runIn('own');

test('the user is asked once for each site of a project, and the model has no say in it', async () => {
  const asks = (url: string, run = own) => asksForBrowser('navigate', { url }, run);
  expect(await asks('https://www.example.com/a')).toBe(true);
  const given = { url: 'https://www.example.com/a', tab: 'collectors', sites: ['mail.example.com'] };
  const sent = { url: given.url, tab: 'agents', sites: ['example.com'] };
  // Two calls side by side.
  await Promise.all([
    withAgentsTab('navigate', given, own),
    withAgentsTab('navigate', { url: 'https://b.example' }, runIn('other')),
  ]);
  // Both calls above change the same file. Without the lock one could overwrite the other's site;
  // "other" is checked further down.
  expect(await withAgentsTab('navigate', given, own)).toEqual(sent);
  expect(await withAgentsTab('get_web_content', given, own)).toEqual(sent);

  // Scheme and path make no difference, but a subdomain or a port does. What stands before "@" is
  // a user name, so that address leads to elsewhere.example.
  const answers = [
    ['http://example.com/b', false],
    ['https://mail.example.com/', true],
    ['https://example.com:8443/', true],
    ['https://example.com@elsewhere.example/', true],
    ['https://b.example/', true],
    // Nothing is opened by these.
    ['example.com', false],
    ['file:///etc/hosts', false],
  ] as const;
  // The address is compared along with the answer so that a failure names it.
  for (const [url, isAsked] of answers) expect([url, await asks(url)]).toEqual([url, isAsked]);
  expect(await asks('https://b.example/', runIn('other'))).toBe(false);
  expect(await asksForBrowser('publish_article', {}, own)).toBe(true);
  expect(await asksForBrowser('get_web_content', {}, own)).toBe(false);

  await forgetAllowedSites('own');
  expect(await asks('https://example.com/')).toBe(true);
});

test('the pictures that an article names go along with it, those of the project alone', async () => {
  // In latin1 \x89 stays a single byte; UTF-8 would turn it into two.
  const png = Buffer.from('\x89PNG sea', 'latin1');
  for (const project of ['own', 'other']) {
    const folder = join(process.env.HOME!, '.tessaloom/projects', project, 'assets/images');
    mkdirSync(folder, { recursive: true });
    for (const name of ['sea (1).png', '港口.png']) writeFileSync(join(folder, name), png);
    writeFileSync(join(folder, 'notes.png'), 'no picture');
  }
  const pack = async (markdown: string, coverImage?: string) => {
    const article = { title: 'Sea', markdown, coverImage, imageData: [{ originalPath: 'x' }] };
    const sent = await withAgentsTab('publish_article', { targets: ['zhihu'], article }, own);
    return (sent as { article: unknown }).article;
  };
  const picture = { base64: png.toString('base64'), mimeType: 'image/png' };
  // A path with spaces and brackets, an asset address and a web address, which stays as it is and
  // brings no picture.
  const text =
    '![](<assets/images/sea (1).png>) <img src="asset://own/images/港口.png"> ![](https://x.test/a.png)';
  // Each originalPath equals the address as the sent text has it, so one file appears twice under
  // two addresses. The model's own imageData entry is gone.
  expect(await pack(text, 'assets/images/港口.png')).toEqual({
    title: 'Sea',
    markdown:
      '![](assets/images/sea%20%281%29.png) <img src="asset://own/images/港口.png"> ![](https://x.test/a.png)',
    coverImage: 'assets/images/港口.png',
    imageData: [
      { originalPath: 'assets/images/港口.png', ...picture },
      { originalPath: 'assets/images/sea%20%281%29.png', ...picture },
      { originalPath: 'asset://own/images/港口.png', ...picture },
    ],
  });
  // The files of "other" do exist, so the last three are refused for where they lie and not for
  // being absent.
  for (const address of [
    'assets/images/gone.png',
    'assets/images/notes.png',
    'asset://other/images/港口.png',
    '../other/assets/images/港口.png',
    join(process.env.HOME!, '.tessaloom/projects/other/assets/images/港口.png'),
  ]) {
    await expect(pack(`![](${address})`)).rejects.toThrow(address.split('/').at(-1));
  }
});
