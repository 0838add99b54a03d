/*
 * Feeds raw bytes to the decoder and compares the text: first the same two characters in four
 * encodings, then texts whose encoding must be guessed.
 */
import { expect, test } from 'vitest';
import { decodeText } from './decodeText';

/**
 * Writes each character up to U+00FF as the one byte of that value, so "\x92" stands for the byte
 * 0x92.
 */
const latin = (text: string) => Buffer.from(text, 'latin1');

test.each([
  ['UTF-8', [0xe7, 0x81, 0xaf, 0xe5, 0xa1, 0x94]],
  ['UTF-16 with its mark', [0xff, 0xfe, 0x6f, 0x70, 0x54, 0x58]],
  ['UTF-16 of the other order', [0xfe, 0xff, 0x70, 0x6f, 0x58, 0x54]],
  ['GB 18030', [0xb5, 0xc6, 0xcb, 0xfe]],
])('a text in %s is read', (_, bytes) => {
  expect(decodeText(new Uint8Array(bytes))).toBe('灯塔');
});

// In the English case 0x92 and 0x93 pair with the letter after them, three times, while 0x94 and
// 0x96 stand before a space: 2 of 5 are alone, far above 0.05, which rules out GB 18030.
test.each([
  // Names of people are the hardest of all Chinese texts: rare characters, and no sentence between them.
  [latin('\xd0\xbb\xe5\xb7\xa3\xac\xcb\xd5\xe8\xaf\xe8\xf7\xa3\xac\xc0\xee\xe5\xcb\xe5\xb7'), /^谢宸，/],
  [
    latin('It isn\x92t what you\x92d call \x93old\x94 \x96 not at all.'),
    /^It isn’t what you’d call “old” – not at all\.$/,
  ],
  [
    latin('\xbfQu\xe9 haces ma\xf1ana? El ni\xf1o bebi\xf3 caf\xe9 en el jard\xedn.'),
    /^¿Qué haces mañana\? El niño/,
  ],
  // カメラとテレビ、ラジオとピアノ
  [
    latin('\x83J\x83\x81\x83\x89\x82\xc6\x83e\x83\x8c\x83r\x81A\x83\x89\x83W\x83I\x82\xc6\x83s\x83A\x83m'),
    /^カメラとテレビ、ラジオとピアノ$/,
  ],
])('older programs of other countries: %#', (bytes, text) => {
  expect(decodeText(bytes)).toMatch(text);
});
