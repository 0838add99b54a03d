/*
 * Checks that media addresses are cut out of JSON text at the right character, and that a
 * replacement swaps whole addresses only.
 */
import { expect, test } from 'vitest';
import { findMediaAddresses, replaceMediaAddresses } from '.';

// Each text keeps its JSON quotes, since a field counts as one address only between two of them.
// The doubled backslash stands for a JSON escape, and the address ends before it.
test.each([
  ['"asset://p/a.png","asset://p/a.png"', ['asset://p/a.png']],
  ['"asset://p/sea%20(1).png"', ['asset://p/sea%20(1).png']],
  ['"![a](asset://p/sea%20(1).png)![b](<asset://p/b.png>)"', ['asset://p/sea%20(1).png', 'asset://p/b.png']],
  ['"asset://p/a.png\\nnext oss://x/b.png"', ['asset://p/a.png']],
  ['"看 asset://p/a.png，再看asset://p/海（1）.png。"', ['asset://p/a.png', 'asset://p/海（1）.png']],
  ['"asset://p/a.png, at night"', ['asset://p/a.png']],
  ['"asset://p/a.png的人物和asset://p/B.JPG"', ['asset://p/a.png', 'asset://p/B.JPG']],
  ['"like asset://p/a.mp4-still.png."', ['asset://p/a.mp4-still.png']],
  ['"asset://p/a.png的人物.png","asset://p/海 边.png"', ['asset://p/a.png的人物.png', 'asset://p/海 边.png']],
])('%s names %j', (text, addresses) => {
  expect(findMediaAddresses(text, 'asset')).toEqual(addresses);
});

test('an address that begins like another one stays whole', () => {
  const places = new Map([
    ['oss://a.png', '1'],
    ['oss://a.png.webp', '2'],
  ]);
  // Cutting out the shorter key first would leave "1.webp".
  expect(replaceMediaAddresses('"oss://a.png.webp" "oss://a.png" "oss://c"', 'oss', places)).toBe(
    '"2" "1" "oss://c"',
  );
});
