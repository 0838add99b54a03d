/*
 * Checks how pasted text and tool answers are read, mostly through tables of input and expected
 * result. Share sentences go through each platform's link parser, and a short link is followed
 * across a local server in place of the real host. The remaining tests cover the parsing of tool
 * responses and the writing of parameters into page scripts.
 */
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { injectScriptParams } from './browser/pageScripts';
import { parseMcpToolResponse } from './browser/parseMcpToolResponse';
import { extractBiliVideoRefs } from './platforms/bilibiliAddresses';
import { parseChannelsLinks } from './platforms/channels';
import { extractAwemeIds, isDouyinPage } from './platforms/douyinAddresses';
import { parseKsLinks } from './platforms/kuaishou';
import { splitXhsLinks } from './platforms/xhsAddresses';
import { expandShareText } from './reading';

const aweme = '7300000000000000001';
const note = '65a0b0c0d0e0f0a0b0c0d0e1';

// Rows hold a name, a reader, a text and the expected posts. Several name one post twice to show
// that it comes out once: Douyin's id stands in a link, in modal_id and alone, while the same
// digits with a further 9 are another number and must not match. Links have to end before
// full-width punctuation, and av0 is no video.
test.each([
  [
    'Xiaohongshu',
    splitXhsLinks,
    `28 Ann发布了一篇小红书笔记 😆 AbCd123 😆 https://www.xiaohongshu.com/explore/${note}?xsec_token=T，复制本条信息 ${note}`,
    [{ noteId: note, detailUrl: `https://www.xiaohongshu.com/explore/${note}?xsec_token=T`, xsecToken: 'T' }],
  ],
  [
    'Douyin',
    extractAwemeIds,
    `7.43 w@F.ho https://www.iesdouyin.com/share/video/${aweme}/?a=1 和 modal_id=${aweme} 以及 ${aweme}，不是 ${aweme}9`,
    [aweme],
  ],
  [
    'Kuaishou',
    (text: string) => parseKsLinks(text).map(({ rawUrl, photoId }) => [rawUrl, photoId]),
    'https://v.kuaishou.com/AbC1 看了这个 kuaishou.com/short-video/3xabc?x=1#y！ www.kuaishou.com/f/X-1',
    [
      ['https://v.kuaishou.com/AbC1', ''],
      ['https://kuaishou.com/short-video/3xabc?x=1#y', '3xabc'],
      ['https://www.kuaishou.com/f/X-1', ''],
    ],
  ],
  [
    'Bilibili',
    extractBiliVideoRefs,
    '【好看-哔哩哔哩】 https://www.bilibili.com/video/BV1xx411c7mD/?p=2 bv1xx411c7mD AV17 av0',
    [{ bvid: 'BV1xx411c7mD' }, { aid: 17 }],
  ],
  [
    'WeChat Channels',
    parseChannelsLinks,
    '看看 Everybody watches this: A1b2C3d4 https://weixin.qq.com/sph/A1b2C3d4 https://example.com/a',
    ['https://weixin.qq.com/sph/A1b2C3d4', 'https://example.com/a'],
  ],
])('the posts in a share text of %s', (_platform, read: (text: string) => unknown, text, posts) => {
  expect(read(text)).toEqual(posts);
});

test('a short link counts as the page to which it leads, by way of others', async () => {
  // Two hops: /abc/ leads to /on, and /on to the post. A single redirect would not show that pages
  // in between are passed over.
  const server = createServer(({ url }, response) => {
    const location = url === '/abc/' ? '/on' : `https://www.iesdouyin.com/share/video/${aweme}/?from=x`;
    response.writeHead(302, { location }).end();
  });
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const services = join(tmpdir(), 'short-links.json');
  const { port } = server.address() as AddressInfo;
  // Maps the short-link host to the local server. The file and the variable have to be in place
  // before the text is expanded.
  writeFileSync(services, JSON.stringify({ hosts: { 'v.douyin.com': `127.0.0.1:${port}` } }));
  process.env.TESSALOOM_SERVICES_FILE = services;
  const text = await expandShareText('3.21 复制打开抖音 http://v.douyin.com/abc/ 看看', isDouyinPage);
  expect(extractAwemeIds(text)).toEqual([aweme]);
  server.close();
});

/**
 * Wraps a text the way a tool response carries it.
 */
const said = (text: string, isError = false) => ({ isError, content: [{ type: 'text', text }] });

// JSON is found behind leading prose, a bare list is put under "data", and an object without
// content passes unchanged. Rows whose result is a string expect an error with that message.
test.each([
  [said('⚠ RISK: this is a page\nof others\n\n{"status":"success"}'), { status: 'success' }],
  [said('Found: [{"a":1}]'), { status: 'success', data: [{ a: 1 }] }],
  [{ status: 'logged_in' }, { status: 'logged_in' }],
  [said('Error: no page\nat line 1'), 'Error: no page'],
  [said('The extension is away\nReally', true), 'The extension is away'],
  [{ isError: true }, 'MCP tool error'],
  [7, 'Unable to parse MCP tool response'],
])('the answer of a tool: %j', (response, result) => {
  if (typeof result === 'string') expect(() => parseMcpToolResponse(response)).toThrow(result);
  else expect(parseMcpToolResponse(response)).toEqual(result);
});

test('parameters reach a script as they are', () => {
  // Runs the finished script, so the comparison is about the values it sees and not about its
  // source text.
  const run = (params: object) =>
    new Function(injectScriptParams("const PARAMS = {\n  keyword: '',\n};\nreturn PARAMS;", params))();
  // Each piece could break a careless insertion: $& stands for the match in a replacement string,
  // and the brace, quotes and line break could end the literal early.
  const params = { keyword: 'a $& b };\n"\'`</script>' };
  expect(run(params)).toEqual(params);
  // A script without a PARAMS block is fine as long as there is nothing to pass; with parameters
  // it must fail rather than drop them.
  expect(injectScriptParams('return 1;', {})).toBe('return 1;');
  expect(() => injectScriptParams('return 1;', params)).toThrow('Failed to inject PARAMS');
});
