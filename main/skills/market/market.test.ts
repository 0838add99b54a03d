/*
 * Calls the market's handlers as a window would, with doubles for the file server and the
 * registry, and judges them by the files on disk and by what the listing and the agents' workspace
 * report. The doubles and the skills folder are set up once and shared, so a test that expects an
 * empty folder relies on the ones before it having cleaned up. Only the registry rows are reset
 * before each test.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { AskOf } from '../../../bridge';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { type Doubles, startDoubles } from '../../../tests/doubles';
import { listSkillDocs } from '..';
import { createSkillsWorkspace } from '../skillsWorkspace';
import { registerSkillMarketplaceHandlers } from './registerSkillMarketplaceHandlers';

let doubles: Doubles;
let folder: string;

const manifest = (fields: string, text = '') => `---\n${fields}\n---\n${text}`;
const pack = (files: Record<string, string | Uint8Array>) =>
  zipSync(
    Object.fromEntries(
      Object.entries(files).map(([name, content]) => [
        name,
        typeof content === 'string' ? strToU8(content) : content,
      ]),
    ),
  );
let packages = 0;
/**
 * Each package gets an address of its own. A Buffer is served as it is, which lets a test offer
 * something that is no archive.
 */
const publish = (files: Parameters<typeof pack>[0] | Buffer) =>
  doubles.files.put(`/skills/${++packages}.zip`, Buffer.isBuffer(files) ? files : pack(files));
/**
 * What is in `more` comes last and wins: it can replace the address, or set packageType to
 * undefined so that the registry decides.
 */
const install = (skillId: string, files: Parameters<typeof publish>[0], more = {}) =>
  dataOf(
    ask('skills:install', {
      skillId,
      zipUrl: publish(files),
      packageType: 'single',
      ...more,
    } as AskOf<'skills:install'>),
  );
/**
 * Gives paths relative to the skills folder, sorted because the order of reading is not fixed.
 * Empty folders do not show.
 */
const installedFiles = () =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1))
    .sort();
/**
 * The row's own fields come after `published`, so a draft can set it to false.
 */
const rows = (...wanted: object[]) =>
  doubles.hosted.table('skill_registry').set(wanted.map((row) => ({ published: true, ...row })));

beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  folder = join(doubles.home, '.tessaloom/skills');
  registerSkillMarketplaceHandlers();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
});
beforeEach(() => rows());
afterAll(() => doubles.stop());

test('a skill is installed, found by agents at once, updated, kept by a broken package, and removed', async () => {
  // Made before anything is installed: it can find the skill later only if each change refreshes
  // it.
  const workspace = await createSkillsWorkspace({}, false);
  const offer = { skill_id: 'hook', name: 'Hooks', version: '1.2.0' };
  rows(offer, { skill_id: 'other', version: '1.0.0' }, { skill_id: 'draft', published: false });
  const check = () => dataOf(ask('skills:checkUpdate'));
  // "hook" and "other" count; the draft is not published.
  expect(await check()).toEqual({ updates: [], newAvailable: 2 });

  // The version key has no value, so the version must be filled in from the request. The wrapping
  // folder and the two macOS files must not reach the disk.
  const files = (text: string) => ({
    'hook-main/SKILL.md': manifest('name: Hooks\nversion:', text),
    'hook-main/scripts/run.py': 'print(1)',
    'hook-main/.DS_Store': 'x',
    '__MACOSX/hook-main/._SKILL.md': 'x',
  });
  const { installed } = await install('hook', files('One'), { version: '1.2.0' });
  expect(installed).toMatchObject({ id: 'hook', name: 'Hooks', version: '1.2.0', source: 'user' });
  expect(installedFiles()).toEqual(['hook/SKILL.md', 'hook/scripts/run.py']);
  expect((await workspace.skills.get('hook'))?.content).toContain('One');
  expect(await check()).toEqual({ updates: [], newAvailable: 1 });

  // Compared as plain text, 1.10.0 would come before 1.2.0 and the update would be missed.
  rows({ ...offer, version: '1.10.0' });
  expect((await check()).updates).toEqual([
    { skillId: 'hook', localVersion: '1.2.0', remoteVersion: '1.10.0' },
  ]);
  // Each package fails at a different point: on opening, on the check for a skill, on the check of
  // paths, and while an entry is being read. The files of the first install must outlast them all.
  const broken: [string, Parameters<typeof publish>[0] | string, string][] = [
    ['no archive', Buffer.from('<html>'), '无法识别'],
    ['no skill', { 'notes.md': 'x' }, 'Installation succeeded but skill not found after scan'],
    ['a way out', { 'SKILL.md': manifest('name: x'), '../evil.txt': 'x' }, 'Unsafe zip path: ../evil.txt'],
    ['an entry larger than it says', understated(), 'too many bytes'],
  ];
  for (const [what, content, message] of broken) {
    await expect(install('hook', content as never), what).rejects.toThrow(message);
    expect(installedFiles(), what).toEqual(['hook/SKILL.md', 'hook/scripts/run.py']);
  }
  doubles.files.fail({ path: '/skills/gone.zip' }, { status: 503 });
  // No packageType is given, so it is taken from the registry row before the download fails.
  const gone = ask('skills:install', { skillId: 'hook', zipUrl: `${doubles.files.url}/skills/gone.zip` });
  expect(await gone).toMatchObject({
    success: false,
    error: expect.stringContaining('故障，请稍后重试（HTTP 503）'),
  });

  await install('hook', files('Two'));
  expect((await workspace.skills.get('hook'))?.content).toContain('Two');
  expect(await ask('skills:uninstall', { skillId: 'hook' })).toEqual({
    success: true,
    data: { removed: true },
  });
  expect([installedFiles(), await workspace.skills.get('hook')]).toEqual([[], null]);
});

/** The archive says that its file has one byte. */
function understated(): Buffer {
  const archive = Buffer.from(pack({ 'SKILL.md': manifest('name: x', 'x'.repeat(1000)) }));
  // These four bytes open a record of the ZIP central directory, and the uncompressed size stands
  // 24 bytes further on. Set to 1, it passes the check of the total, so the lie shows only when
  // the stream yields more than 1000 bytes.
  archive.writeUInt32LE(1, archive.indexOf('PK\x01\x02', 0, 'latin1') + 24);
  return archive;
}

test('what is too large unpacked, or comes over an open connection, is refused', async () => {
  // Two of these make 104857602 bytes, 2 above the limit before the manifest is added, though each
  // alone would fit. Being all zeros, they pack small enough to download.
  const half = new Uint8Array(50 * 1024 * 1024 + 1);
  const large = { 'SKILL.md': manifest('name: x'), 'a.bin': half, 'b.bin': half };
  await expect(install('big', large)).rejects.toThrow(/^Zip uncompressed size \d+ exceeds limit 104857600$/);
  const open = { zipUrl: 'http://files.doubles.test/skills/1.zip' };
  await expect(install('big', {}, open)).rejects.toThrow('Only https: addresses are allowed');
  // The first address is accepted and only the redirect leads to an open one, so each hop has to
  // be checked.
  doubles.files.fail({ path: '/moved.zip' }, { status: 302, headers: { location: open.zipUrl } });
  const moved = { zipUrl: `${doubles.files.url}/moved.zip` };
  await expect(install('big', {}, moved)).rejects.toThrow('Only https: addresses are allowed');
  expect(installedFiles()).toEqual([]);
});

test('a bundle brings several skills, of which each can go alone', async () => {
  rows({ skill_id: 'ads', name: 'Advertising', version: '2.0.0', package_type: 'bundle' });
  // unpack refuses a whole package over a path like the last one, so this install succeeds only if
  // the selection does not pass it on as it stands.
  const files = {
    'ads/BUNDLE.md': manifest('name: Advertising'),
    'ads/hook/SKILL.md': manifest('name: Hook'),
    'ads/skills/price/SKILL.md': manifest('name: Price'),
    'ads/../../evil.txt': 'x',
  };
  const { installed } = await install('ads', files, { packageType: undefined, version: '2.0.0' });
  expect(installed).toMatchObject({ id: 'ads', name: 'Advertising', source: 'user' });
  const ids = async () => (await listSkillDocs()).user.map(({ id, bundle }) => [id, bundle]);
  // The inner "skills" folder is no part of the id: "ads/skills/price" is listed as "ads/price".
  expect(await ids()).toEqual([
    ['ads/hook', 'Advertising'],
    ['ads/price', 'Advertising'],
  ]);
  // BUNDLE.md came without a version. Had 2.0.0 not been written into it, the bundle would be
  // listed as an update here.
  expect(await dataOf(ask('skills:checkUpdate'))).toEqual({ updates: [], newAvailable: 0 });
  await ask('skills:uninstall', { skillId: 'ads/price' });
  expect(await ids()).toEqual([['ads/hook', 'Advertising']]);
  await ask('skills:uninstall', { skillId: 'ads' });
  expect(installedFiles()).toEqual([]);
});

test('the default pack takes the place of the skills that it brings, and of no others', async () => {
  const put = (id: string) => {
    mkdirSync(join(folder, id), { recursive: true });
    // The "my" in the name tells a kept skill from one that the pack has replaced.
    writeFileSync(join(folder, id, 'SKILL.md'), manifest(`name: my ${id}`));
  };
  ['hook', 'mine'].forEach(put);
  // The 3 counts what the user has afterwards, "mine" included, not what the pack brought.
  expect(await dataOf(ask('skills:downloadDefaults'))).toEqual({ installed: 3 });
  const names = (await listSkillDocs()).user.map(({ name }) => name);
  expect(names).toEqual(['Hook', 'my mine', 'Pace']);
});

test.each(['../x', '..', '', '.a.old', 'a/../b', 'a\\b', 'a/b/c', '/a'])(
  'the id %j removes nothing',
  async (skillId) => {
    // The skill a/b is there in each case, so an id that is read too loosely, such as "a\b" or
    // "a/b/c", would have something to remove.
    mkdirSync(join(folder, 'a/b'), { recursive: true });
    writeFileSync(join(folder, 'a/b/SKILL.md'), manifest('name: b'));
    expect(await ask('skills:uninstall', { skillId })).toMatchObject({ success: false });
    expect(readFileSync(join(folder, 'a/b/SKILL.md'), 'utf8')).toContain('name: b');
  },
);
