/*
 * Checks which archive entries are taken for one skill, and under which path in its folder, in
 * order.
 */
import { expect, test } from 'vitest';
import { normalizeSkillZipEntries, selectSkillEntries } from './selectSkillEntries';

const named = (names: readonly string[]) => names.map((name) => ({ name }));

// The fourth row has no SKILL.md to mark a root, so only the prefix "a/" is cut, and the bare "a"
// drops out with an empty path.
test.each([
  ['single', ['my-a/', 'my-a/SKILL.md', 'my-a/scripts/run.py'], ['SKILL.md', 'scripts/run.py']],
  ['single', ['skills/a/SKILL.md', 'skills/b/SKILL.md'], ['SKILL.md']],
  ['single', ['SKILL.md', '../evil.txt'], ['SKILL.md', '../evil.txt']],
  ['single', ['a/notes.md', 'b/notes.md', 'a'], ['notes.md', 'b/notes.md']],
  ['bundle', ['a/BUNDLE.md', 'a/x/SKILL.md', 'a/../../evil.txt'], ['BUNDLE.md', 'x/SKILL.md']],
  ['bundle', ['x/SKILL.md', 'y/SKILL.md', '../evil.txt'], ['x/SKILL.md', 'y/SKILL.md']],
] as const)('the %s "a" takes of %j: %j', (packageType, names, taken) => {
  const entries = selectSkillEntries('a', packageType, named(names));
  expect(entries.map(({ relativePath }) => relativePath)).toEqual(taken);
});

test('a pack of several skills keeps their folders', () => {
  // "pack/" must go first, because "skills/" is cut only at the start of a path.
  const entries = normalizeSkillZipEntries(named(['pack/skills/a/SKILL.md', 'pack/skills/b/', 'pack/._x']));
  expect(entries.map(({ relativePath }) => relativePath)).toEqual(['a/SKILL.md', 'b']);
});
