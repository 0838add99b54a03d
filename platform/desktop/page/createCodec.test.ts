/*
 * Sends values through one codec and back, and compares what arrives with what was sent. The cases
 * are those that bare JSON would lose or that could be mistaken for the codec's own marks.
 */
import { expect, test } from 'vitest';
import { createCodec } from './createCodec';

const { encode, decode } = createCodec();

test.each([
  ['nothing', undefined],
  ['numbers that JSON does not know', [Number.NaN, -Infinity, 12n]],
  ['a record that looks like a mark', { '~kind': 'bytes', at: 0, length: 9, rest: [undefined] }],
  [
    'bytes between texts',
    { text: '镜头', bytes: new Uint8Array([0, 255]), buffer: new Uint8Array([7]).buffer, end: 'x' },
  ],
  ['a part of a larger buffer', [new Uint8Array([1, 2, 3, 4]).subarray(1, 3)]],
])('%s arrives as it was sent', (_, value) => {
  expect(decode(encode(value))).toStrictEqual(value);
});

test('a hostile key stays a plain key, and the sent value is left alone', () => {
  // Parsing makes "__proto__" an own key, where an object literal would set the prototype. The
  // undefined gap forces the copying and unpacking paths.
  const sent = JSON.parse('{"__proto__": {"admin": true}, "gap": 1}');
  sent.gap = undefined;
  const received = decode(encode(sent)) as Record<string, unknown>;
  expect(Object.keys(received)).toEqual(['__proto__', 'gap']);
  expect(received.admin).toBeUndefined();
  expect('gap' in sent && sent.gap === undefined).toBe(true);
});
