/*
 * Checks on real temporary folders how a finished film takes its place: what is cleared away
 * before a render, and which older films survive when a new one is published under the same name.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { publish, removeLeftovers, unfinishedName } from './publish';

test('nothing lies where the film will grow, not even a link to another file', async () => {
  const [folder, home] = ['renders-', 'home-'].map((name) => mkdtempSync(join(tmpdir(), name))) as [
    string,
    string,
  ];
  const letter = join(home, 'letter.txt');
  writeFileSync(letter, 'Dear');
  const output = join(folder, 'film.mp4');
  symlinkSync(letter, unfinishedName(output));
  // Carries the number of the parent process, not of this one, so the cleanup has to leave it
  // alone.
  const ofAnother = `film.${process.ppid}.tmp`;
  writeFileSync(join(folder, ofAnother), 'growing');
  await removeLeftovers(output);
  expect(readdirSync(folder)).toEqual([ofAnother]);
  expect(existsSync(letter)).toBe(true);
});

test('an MP4 stays beside a film in another format, and makes room for a newer MP4', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'exports-'));
  const output = join(folder, 'final.mp4');
  // Skips the 12 bytes that `film` puts before the text: four of size, `ftyp` and four of brand.
  const read = (name: string) => readFileSync(join(folder, name), 'latin1').slice(12);
  const film = (brand: string, text: string) => Buffer.from(`\0\0\0\x18ftyp${brand}${text}`, 'latin1');
  // "second" replaces "first", as both are MP4. The first mov moves "second" aside to `film.mp4`;
  // the webm then replaces the mov, and "third" the webm, with nothing kept. The last mov moves
  // "third" to `film 2.mp4`, as the first name is taken.
  for (const [format, brand, text] of [
    ['mp4', 'isom', 'first'],
    ['mp4', 'isom', 'second'],
    ['mov', 'qt  ', 'ProRes'],
    ['webm', 'isom', 'no MP4 stands there'],
    ['mp4', 'isom', 'third'],
    ['mov', 'qt  ', 'last'],
  ] as const) {
    writeFileSync(join(folder, 'new'), film(brand, text));
    await publish(join(folder, 'new'), output, format);
  }
  expect(readdirSync(folder).sort()).toEqual(['film 2.mp4', 'film.mp4', 'final.mp4']);
  expect([read('film.mp4'), read('film 2.mp4'), read('final.mp4')]).toEqual(['second', 'third', 'last']);
});
