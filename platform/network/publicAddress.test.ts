import { expect, test } from 'vitest';
import { isPrivateAddress } from '.';

test.each([
  ['8.8.8.8', false],
  ['172.15.0.1', false],
  ['172.31.0.1', true],
  ['::ffff:10.0.0.1', true],
  ['fd00::1', true],
  ['2606:4700::1111', false],
  ['203.0.113.9', true],
  ['203.0.114.9', false],
  ['64:ff9b:1::a00:1', true],
  ['2001:db8::1', true],
])('%s is private: %s', (address, expected) => {
  expect(isPrivateAddress(address)).toBe(expected);
});
