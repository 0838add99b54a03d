// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { packArticle } from './packArticle';

// Each fetch succeeds with one byte typed as a picture, so a rejection below does not come from an
// unreadable file.
vi.stubGlobal('fetch', async () => new Response('x', { headers: { 'content-type': 'image/png' } }));

const pack = (markdown: string, cover?: string) =>
  packArticle({ projectId: 'p1', title: 'Tea', markdown, cover });

test('the pictures of the project go out with an article', async () => {
  const { imageData } = await pack(
    '![a](assets/a.png) ![b](https://x.test/b.png)',
    'asset://p1/images/c.png',
  );
  // The cover stands first because packArticle takes it before it walks the text; b.png from the
  // web is not packed.
  expect(imageData?.map(({ originalPath }) => new URL(originalPath).pathname)).toEqual([
    '/~asset/p1/images/c.png',
    '/~projectfile/p1/assets/a.png',
  ]);
});

// The third row climbs out of p1 by '..', and the last one names its picture as the cover.
test.each([
  ['![a](asset://p2/images/secret.png)'],
  ['<img src="/~projectfile/p2/assets/secret.png">'],
  ['![a](/~projectfile/p1/../p2/secret.png)'],
  ['Tea', 'projectfile://p2/secret.png'],
])('those of another one stay: %s', async (markdown, cover?: string) => {
  await expect(pack(markdown, cover)).rejects.toThrow('secret.png');
});
