/*
 * Checks which IP addresses count as private, and which of a name's addresses `lookupPublic` lets
 * through, with DNS answers from a fixed table.
 */
import { promisify } from 'node:util';
import { expect, test, vi } from 'vitest';
import { isPrivateAddress, lookupPublic } from '.';

const answers: Record<string, string[]> = {
  'page.example': ['93.184.216.34'],
  'inner.example': ['10.0.0.1', 'fe80::1'],
  'vpn.example': ['fc00::7', '198.18.0.7'],
  'half.example': ['192.168.0.1', '93.184.216.34'],
  'six.example': ['64:ff9b::5db8:d822'],
  'nas.lan': ['198.18.0.8'],
  nas: ['198.18.0.8'],
};
vi.mock('node:dns', () => ({
  lookup: (host: string, _: object, callback: (error: null, addresses: object[]) => void) =>
    callback(
      null,
      answers[host]!.map((address) => ({ address, family: address.includes(':') ? 6 : 4 })),
    ),
}));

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
  ['64:ff9b::a00:1', true],
  ['64:ff9b::808:808', false],
  ['198.18.0.1', true],
  ['2001:db8::1', true],
])('%s is private: %s', (address, expected) => {
  expect(isPrivateAddress(address)).toBe(expected);
});

test.each([
  ['page.example', ['93.184.216.34']],
  ['inner.example', undefined],
  ['vpn.example', ['198.18.0.7']],
  ['half.example', ['93.184.216.34']],
  ['six.example', ['64:ff9b::5db8:d822']],
  ['nas.lan', undefined],
  ['nas', undefined],
])('of the addresses of %s a page may lead to %j', async (host, allowed) => {
  const found = promisify(lookupPublic)(host, { all: true }) as unknown as Promise<{ address: string }[]>;
  if (allowed) expect((await found).map(({ address }) => address)).toEqual(allowed);
  else await expect(found).rejects.toThrow('not allowed');
});
