/*
 * Checks what the cutters leave of texts with embedded data URLs, as plain text and as a member of
 * JSON, and which control characters quoted words lose.
 */
import { expect, test } from 'vitest';
import {
  jsonWithoutLargeMedia,
  jsonWithoutMedia,
  withoutLargeMedia,
  withoutMedia,
  withoutQuotedMedia,
} from './withoutMedia';

/**
 * Twice the 1,000 characters from which `withoutLargeMedia` cuts; the data in the other rows is
 * far shorter.
 */
const large = 'A'.repeat(2_000);

test.each([
  ['![](data:image/png;base64,AB+/=) end', '![](data:image/png;base64,[left out]) end', 'stays'],
  ['url("data:image/svg+xml,%3Csvg%3E") end', 'url("data:image/svg+xml,[left out]") end', 'stays'],
  [
    String.raw`{"a":"data:image\/png;base64,AB\/C","b":1}`,
    String.raw`{"a":"data:image\/png;base64,[left out]","b":1}`,
    'stays',
  ],
  [`![](data:audio/mp3;base64,${large}) end`, '![](data:audio/mp3;base64,[left out]) end', 'goes'],
  ['The data: image/png, base64.', 'The data: image/png, base64.', 'stays'],
])('%.60s', (text, kept, small) => {
  expect(withoutMedia(text)).toBe(kept);
  expect(withoutLargeMedia(text)).toBe(small === 'stays' ? text : kept);
  expect(JSON.parse(jsonWithoutMedia({ text }))).toEqual({ text: kept });
  expect(JSON.parse(jsonWithoutLargeMedia({ text }))).toEqual({ text: withoutLargeMedia(text) });
});

test('what would control a terminal is left out of the words of a service', () => {
  // Only the control characters go: of the first sequence `]0;owned` stays as harmless letters,
  // and of the line break just the `\r` is dropped.
  const said = 'No\u001b]0;owned\u0007 room\r\n\tfor \u009b31m饭';
  expect(withoutQuotedMedia(said)).toBe('No]0;owned room\n\tfor 31m饭');
});
