/*
 * Checks what is shortened, what is left alone, and that masking twice changes nothing more.
 */
import { expect, test } from 'vitest';
import { maskSecrets } from '.';

test.each([
  ['key sk-abcd1234efgh!', 'key sk-a...efgh!'],
  ['RH-12345678', 'RH-1...5678'],
  ['task 123e4567-e89b-12d3-a456-426614174000 ended', 'task 123e...4000 ended'],
  ['/bot123456789:AAHdqTcvCH1vGWJxfSeofSAs0K5PALDsaw/getMe', '/bot123456789:AAHd...Dsaw/getMe'],
  ['https://www.example-of-a-long-name-2024.com/', 'https://www.example-of-a-long-name-2024.com/'],
  ['internationalization-of-texts', 'internationalization-of-texts'], // no digit
  ['short sk-abc', 'short sk-abc'],
])('%s', (text, masked) => {
  expect(maskSecrets(text)).toBe(masked);
  // "sk-a...efgh" still matches the first pattern, with 8 characters after "sk-", but its first
  // and last four are the same, so it comes out unchanged.
  expect(maskSecrets(masked)).toBe(masked);
});
