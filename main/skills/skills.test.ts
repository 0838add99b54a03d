/*
 * Checks three parts of the skill code: cutting text into search words, listing installed skills
 * from real folders in a temporary place, and refusing packages by path or size.
 */
import { mkdtempSync } from 'node:fs';
import { mkdir, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { checkZipEntries, isSafeZipPath, listSkillDocs } from '.';
import { tokenizeSkillText } from './tokenizeSkillText';

// Latin runs come first, then the other characters singly and in pairs. The blank is dropped
// before pairing, so "频剪" spans it.
test.each([
  ['AI视频 剪辑', ['ai', '视', '视频', '频', '频剪', '剪', '剪辑', '辑']],
  ['Hook_3s 钩子！', ['hook_3s', '钩', '钩子', '子', '子！', '！']],
  ['', []],
])('the words of %j', (text, words) => {
  expect(tokenizeSkillText(text)).toEqual(words);
});

test("installed skills are listed, the user's own in place of built-in ones", async () => {
  const root = mkdtempSync(join(tmpdir(), 'skills-'));
  const put = async (path: string, text: string) => {
    await mkdir(join(root, path), { recursive: true });
    await writeFile(join(root, path, 'SKILL.md'), text);
  };
  await put('builtin/ffmpeg', '---\nversion: 2\n---\nText');
  await put('builtin/writing', '---\nname: Writing\n---\n');
  // Without front matter this is no skill, so it must not show in the list.
  await put('builtin/notes', 'No front matter');
  await put('user/writing', '---\r\nname: "My writing"\r\ncolor: red\r\n---\r\n');
  // The id leaves out the "skills" folder between: "package/inner". The folded description becomes
  // one line.
  await put('user/package/skills/inner', "---\nname: 'Inner'\ndescription: >\n  Deep\n  down\n---\n");
  await writeFile(join(root, 'user/package/BUNDLE.md'), '---\nname: Package of skills\n---\n');
  // A skill that lies elsewhere, and a link that leads in a circle.
  await symlink(join(root, 'builtin/ffmpeg'), join(root, 'user/linked'));
  // The search must end in spite of this circle and list the inner skill just once.
  await symlink(join(root, 'user'), join(root, 'user/package/circle'));
  const lists = await listSkillDocs({
    builtin: join(root, 'builtin'),
    userGlobal: join(root, 'user'),
    projectRelative: 'skills',
  });
  expect(lists.builtin).toEqual([
    expect.objectContaining({
      id: 'ffmpeg',
      name: 'ffmpeg',
      icon: '🎞️',
      color: '#14b8a6',
      description: '正在处理音视频...',
      version: '2',
    }),
  ]);
  // A linked skill goes by the link's name, so it misses the look of ffmpeg and gets the default
  // colour, with its id as description.
  expect(lists.user.map(({ id, name, color, description }) => [id, name, color, description])).toEqual([
    ['linked', 'linked', '#64748b', 'linked'],
    ['package/inner', 'Inner', '#64748b', 'Deep down'],
    ['writing', 'My writing', 'red', 'writing'],
  ]);
  expect(lists.user.map(({ bundle }) => bundle)).toEqual([undefined, 'Package of skills', undefined]);
});

test('a package that would write elsewhere, or is too large, is refused', () => {
  // Two dots that merely begin a name, as in "..b", are allowed.
  expect(['a/b.md', '../x', 'a\\b', '/x', 'C:x', 'a/./b', ' ', 'a/..b/c'].map(isSafeZipPath)).toEqual([
    true,
    false,
    false,
    false,
    false,
    false,
    false,
    true,
  ]);
  const entry = (relativePath: string, uncompressedSize?: number) => ({
    relativePath,
    isDirectory: relativePath.endsWith('/'),
    uncompressedSize,
  });
  // Both problems are reported together. The sum is 6 + 5 = 11: the refused entry's 100 does not
  // count, and the folder without a size adds nothing.
  expect(checkZipEntries([entry('a/'), entry('a/b', 6), entry('../c', 100), entry('a/d', 5)], 10)).toEqual([
    'Unsafe zip path: ../c',
    'Zip uncompressed size 11 exceeds limit 10',
  ]);
});
