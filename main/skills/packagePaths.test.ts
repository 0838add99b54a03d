/*
 * Checks the path helpers that find a skill inside an archive, on plain strings without any ZIP
 * file.
 */
import { expect, test } from 'vitest';
import {
  findSkillRootInZip,
  isZipJunkEntry,
  stripSkillsFolderPrefix,
  stripZipPathPrefix,
} from './packagePaths';

test('only what systems leave behind is junk', () => {
  const paths = ['__MACOSX/a/SKILL.md', 'a/.DS_Store', 'a/._SKILL.md', 'a/SKILL.md', 'a/x._y', '.env'];
  expect(paths.filter(isZipJunkEntry)).toEqual(paths.slice(0, 3));
});

test('prefixes', () => {
  const paths = ['pack/', 'pack/SKILL.md', 'package/SKILL.md'];
  // The wrapper is needed: given bare to map, the helper would take the index as its prefix.
  expect(paths.map((path) => stripZipPathPrefix(path, 'pack/'))).toEqual([
    '',
    'SKILL.md',
    'package/SKILL.md',
  ]);
  expect(['skills/', 'skills/a', 'myskills/a'].map(stripSkillsFolderPrefix)).toEqual(['', 'a', 'myskills/a']);
});

// The folder "b/" wins among several; a lone one serves under any name. An empty string means the
// root, undefined that no single folder fits.
test.each([
  [['a/SKILL.md', 'b/SKILL.md'], 'b/'],
  [['a/SKILL.md', 'c/SKILL.md'], undefined],
  [['a/SKILL.md', 'a/notes.md'], 'a/'],
  [['SKILL.md', 'notes.md'], ''],
  [['b/skill.md', 'b/MYSKILL.md'], undefined],
])('among %j the skill "b" lies in %j', (paths, root) => {
  expect(
    findSkillRootInZip(
      'b',
      paths.map((relativePath) => ({ relativePath })),
    ),
  ).toBe(root);
});
