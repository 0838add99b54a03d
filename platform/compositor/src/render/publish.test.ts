import { existsSync, mkdtempSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { removeLeftovers, unfinishedName } from './publish';

test('nothing lies where the film will grow, not even a link to another file', async () => {
  const [folder, home] = ['renders-', 'home-'].map((name) => mkdtempSync(join(tmpdir(), name))) as [
    string,
    string,
  ];
  const letter = join(home, 'letter.txt');
  writeFileSync(letter, 'Dear');
  const output = join(folder, 'film.mp4');
  symlinkSync(letter, unfinishedName(output));
  const ofAnother = `film.${process.ppid}.tmp`;
  writeFileSync(join(folder, ofAnother), 'growing');
  await removeLeftovers(output);
  expect(readdirSync(folder)).toEqual([ofAnother]);
  expect(existsSync(letter)).toBe(true);
});
