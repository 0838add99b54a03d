/*
 * Checks when an installed skill counts as outdated, first by two versions alone, then by a
 * registry entry together with the list of installed skills.
 */
import { expect, test } from 'vitest';
import { getMarketplaceSkillStatus, skillNeedsUpdate } from '.';

// Parts are compared as numbers, since as text 1.10.0 would come before 1.9.0. An unreadable or
// absent version never asks for an update.
test.each([
  ['v1.2.3', '1.2.4', true],
  ['1.2.3', 'v1.2.3', false],
  ['1.9.0', '1.10.0', true],
  ['2.0.0', '1.9.9', false],
  ['1.2', '1.3.0', false],
  ['1.2.3-beta', '1.3.0', false],
  ['', '1.0.0', false],
  ['1.0.0', null, false],
])('installed %j, offered %j: an update is due: %s', (installed, offered, isDue) => {
  expect(skillNeedsUpdate(installed, offered)).toBe(isDue);
});

/**
 * `ads/hook` belongs to the bundle `ads`, so neither a single skill `ads` nor a bundle `hook` is
 * found.
 */
const installed = [{ id: 'hook', version: '1.0.0' }, { id: 'ads/hook', version: '1.0.0' }, { id: 'plain' }];
test.each([
  ['other', 'single', '1.0.0', undefined, 'install'],
  ['hook', 'single', '1.1.0', undefined, 'update'],
  ['hook', 'single', '0.9.0', undefined, 'installed'],
  ['hook', 'single', '1.0.0', { remoteVersion: '' }, 'update'],
  // The bundle's own version counts, not that of its first skill.
  ['ads', 'bundle', '2.0.0', undefined, 'installed'],
  ['ads', 'bundle', '2.0.0', { localVersion: '1.9.0', remoteVersion: '2.0.0' }, 'update'],
  ['hook', 'bundle', '1.0.0', undefined, 'install'],
  ['ads', 'single', '1.0.0', undefined, 'install'],
] as const)('"%s", a %s of %s with %j: %s', (id, packageType, version, update, status) => {
  const entry = { id, package_type: packageType, version };
  expect(getMarketplaceSkillStatus(entry, installed, update && { skillId: id, ...update })).toBe(status);
});
