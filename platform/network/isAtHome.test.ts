/*
 * Checks which addresses count as the user's own network, with look-ups answered from a fixed
 * table. The second test depends on its order: each noted connection changes the next answer.
 */
import { expect, test, vi } from 'vitest';
import { mayLeadInside, noteConnection } from '.';
import { isAtHome } from './isAtHome';

const names: Record<string, string> = {
  'office.example': '10.0.0.1',
  'page.example': '93.184.216.34',
  'vpn.example': '198.18.0.1',
  'turncoat.example': '10.0.0.2',
};
// Vitest hoists this above the imports; `names` is read only when a look-up runs, so it is filled
// by then.
vi.mock('node:dns/promises', () => ({
  lookup: async (host: string) => {
    // Never settles, so the expected false comes from the one-second limit in `isAtHome`.
    if (host === 'silent.example') await new Promise(() => undefined);
    if (!names[host]) throw new Error('ENOTFOUND');
    return [{ address: names[host], family: 4 }];
  },
}));

test.each([
  ['http://127.0.0.1:3000/v1', true],
  ['http://[fd00::1]', true],
  ['http://198.18.0.1', true],
  ['https://8.8.8.8', false],
  ['http://localhost:3000', true],
  ['http://nas:3000', true],
  ['http://NAS.local.', true],
  ['https://office.example', true],
  ['https://page.example', false],
  ['https://vpn.example', false],
  ['https://unknown.example', false],
  ['https://silent.example', false],
])('%s is at home: %s', async (address, expected) => {
  expect(await isAtHome(address)).toBe(expected);
});

test('a gateway that was reached outside may not lead inside, whatever its name answers now', async () => {
  const gateway = 'http://turncoat.example/v1';
  noteConnection('turncoat.example', '93.184.216.34');
  expect(await mayLeadInside(gateway)).toBe(false);
  // The computer has come home.
  noteConnection('turncoat.example', '10.0.0.2');
  expect(await mayLeadInside(gateway)).toBe(true);
  // `noteConnection` returns early for a home name; otherwise this address would mark it as
  // outside.
  noteConnection('nas', '198.18.0.1');
  expect(await mayLeadInside('http://nas:3000')).toBe(true);
});
