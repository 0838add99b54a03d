/*
 * Spells the same two characters in three encodings, one for each way decodeText can return.
 */
import { expect, test } from 'vitest';
import { decodeText } from './decodeText';

test.each([
  ['UTF-8', [0xe7, 0x81, 0xaf, 0xe5, 0xa1, 0x94]],
  ['UTF-16 with its mark', [0xff, 0xfe, 0x6f, 0x70, 0x54, 0x58]],
  ['GB 18030', [0xb5, 0xc6, 0xcb, 0xfe]],
])('a text in %s is read', (_, bytes) => {
  expect(decodeText(new Uint8Array(bytes))).toBe('灯塔');
});
