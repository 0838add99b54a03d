/*
 * Runs the keeping of replaced pictures and films on real temporary folders, and compares what
 * lies there afterwards. Pictures pile up beside the new one, while a film keeps a single
 * predecessor. The rest covers a full disk, a place that cannot be taken and a repeated fetch.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { fetchOverOlder, keepOlderFilm, keepOlderPicture } from './keepOlder';

function keepFilm(file: string): Promise<void> {
  // The newer film lies in a folder of its own, to stay out of the listing, and its text differs
  // from the older ones, or nothing would be kept.
  const newer = join(mkdtempSync(join(tmpdir(), 'newer-')), 'a');
  writeFileSync(newer, 'newer');
  return keepOlderFilm(file, newer);
}

test.each([
  [
    'pictures',
    keepOlderPicture,
    { 'older-a': '1', 'older-a (2)': '1', 'older-a (3)': '2', 'older-a (4)': '2' },
  ],
  ['films', keepFilm, { 'older-a': '2' }],
])('of older %s all, or the last one, stay beside the new', async (_kind, keep, older) => {
  const folder = mkdtempSync(join(tmpdir(), 'older-'));
  const file = join(folder, 'a');
  await keep(file);
  for (const text of ['1', '2']) {
    // A kept film can be a second name for the same file, so writing in place would change it too.
    rmSync(file, { force: true });
    writeFileSync(file, text);
    await keep(file);
    // For a film both names now mean the same file; the exact listing also shows that no temporary
    // name is left.
    await keep(file);
  }
  const files = readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'utf8')]);
  expect(Object.fromEntries(files)).toEqual({ a: '2', ...older });
});

test('a film that finds no room is fetched once more without the one that was kept before', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'older-'));
  const file = join(folder, 'a');
  let tries = 0;
  const fetch = async () => {
    tries += 1;
    if (tries < 4) throw Object.assign(new Error('No room'), { code: 'ENOSPC' });
  };
  await expect(fetchOverOlder(file, fetch)).rejects.toThrow('No room');
  writeFileSync(join(folder, 'older-a'), '1');
  await expect(fetchOverOlder(file, fetch)).rejects.toThrow('No room');
  // One try without an older film, then two with it: the older one is removed between them.
  expect([tries, readdirSync(folder)]).toEqual([3, []]);
  await fetchOverOlder(file, fetch);
});

test('where the older one cannot be kept, the new one counts', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'older-'));
  const file = join(folder, 'a');
  writeFileSync(file, '1');
  // A folder with something in it cannot be replaced by a file, so the renaming fails.
  mkdirSync(join(folder, 'older-a', 'full'), { recursive: true });
  await keepFilm(file);
  expect(readdirSync(folder).sort()).toEqual(['a', 'older-a']);
});

test('a film that is fetched a second time leaves the older one in its place', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'older-'));
  const [file, newer, older] = ['a', 'b', 'older-a'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
  // Equal text in `file` and `newer` stands for the same film fetched again.
  for (const [path, text] of [
    [file, 'new'],
    [newer, 'new'],
    [older, 'old'],
  ] as const) {
    writeFileSync(path, text);
  }
  await keepOlderFilm(file, newer);
  expect(readFileSync(older, 'utf8')).toBe('old');
});
