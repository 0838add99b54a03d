/*
 * Follows web media from a text or a canvas to a page address and back. Hosts are compared after
 * URL parsing, the page address must give back the very address it was made from, and requests of
 * another form give undefined. The last test feeds one text to both finders, first alone and then
 * inside a node.
 */
import { expect, test } from 'vitest';
import { findCanvasWebMedia, findTextWebMedia, isHostAllowed, toWebAddress, webMediaPageUrl } from '.';

test.each([
  ['https://files.example.com/a.png', true],
  ['https://FILES.example.com/a.png', true],
  ['https://files.example.com:8443/a.png', false],
  ['https://files.example.com.evil.test/a.png', false],
  ['https://files.example.com@evil.test/a.png', false],
  ['https://images.stock.test/a.png', true],
  ['https://evilstock.test/a.png', false],
])('%s may load: %s', (address, expected) => {
  expect(isHostAllowed(new URL(address), ['files.example.com', '.stock.test'])).toBe(expected);
});

test.each([
  'https://files.example.com/a%20b.png?u=https://x.test/?a=1&b=%2F',
  'http://files.example.com:8080/',
])('%s is found again behind its page address', (address) => {
  const request = webMediaPageUrl(new URL(address)).replace('/~webmedia/', 'webmedia://');
  expect(toWebAddress(request)?.href).toBe(address);
});

test.each(['webmedia://file//etc/passwd', 'webmedia://https/', 'asset://p/a.png'])(
  '%s means nothing',
  (request) => {
    expect(toWebAddress(request)).toBeUndefined();
  },
);

test('one press finds the pictures of a text, not its links', () => {
  const text =
    '![a [b\\]](https://a.test/1.png "x") [c](https://b.test/)\n\n![d][e]\n\n[e]: <https://c.test/2.png>';
  expect(findTextWebMedia(text)).toEqual(['https://a.test/1.png', 'https://c.test/2.png']);
  // The leading space is dropped, the number yields nothing, and resultText is searched for its
  // pictures.
  const nodes = [
    { data: { videoUrl: ' https://d.test/3.mp4', list: ['https://e.test'], resultText: text, n: 1 } },
  ];
  expect(findCanvasWebMedia(nodes)).toEqual([
    'https://d.test/3.mp4',
    'https://e.test',
    'https://a.test/1.png',
    'https://c.test/2.png',
  ]);
});
