import { expect, test } from 'vitest';
import { isPrivateAddress } from '.';

test.each([
  ['8.8.8.8', false],
  ['172.15.0.1', false],
  ['172.31.0.1', true],
  ['::ffff:10.0.0.1', true],
  ['fd00::1', true],
  ['2606:4700::1111', false],
])('%s is private: %s', (address, expected) => {
  expect(isPrivateAddress(address)).toBe(expected);
});
