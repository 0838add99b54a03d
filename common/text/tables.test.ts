/*
 * Guards the interface texts: the two language tables are flattened to dotted keys and compared,
 * then the program's own sources are searched for keys that no table holds.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { EN_UI_STRINGS, listTexts, ZH_UI_STRINGS } from './tables';

const zh = new Map(listTexts(ZH_UI_STRINGS));
const en = new Map(listTexts(EN_UI_STRINGS));

/**
 * Order and repeats do not matter, as a translation may move or repeat a name; a text without
 * placeholders gives "".
 */
const placeholders = (text: string) => [...new Set(text.match(/\{\{.*?\}\}/g))].sort().join(' ');

test('both languages hold the same keys with the same placeholders, and no text is empty', () => {
  // A string becomes one fault and [] none, so a failing run lists them all at once.
  const faults = [...new Set([...zh.keys(), ...en.keys()])].flatMap((key) => {
    const chinese = zh.get(key);
    const english = en.get(key);
    if (chinese === undefined || english === undefined) {
      return `${key}: no ${chinese === undefined ? 'Chinese' : 'English'} text`;
    }
    if (!chinese.trim() || !english.trim()) return `${key}: empty text`;
    return placeholders(chinese) === placeholders(english) ? [] : `${key}: placeholders differ`;
  });
  expect(faults).toEqual([]);
});

test('every text that the program asks for by name is there', () => {
  const root = join(import.meta.dirname, '../..');
  const missing = ['main', 'renderer'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
      .filter((file) => /(?<!\.test)\.tsx?$/.test(file))
      .flatMap((file) => {
        const code = readFileSync(join(root, folder, file), 'utf8');
        // Finds only keys written as single-quoted literals; one put together at run time goes
        // unseen.
        const asked = [...code.matchAll(/\b(?:t|translateMain)\(\s*'([\w.]+)'/g)].map(([, key]) => key!);
        // Looking in the Chinese table is enough, since the first test holds both to the same
        // keys.
        return asked.filter((key) => !zh.has(key)).map((key) => `${key} in ${folder}/${file}`);
      }),
  );
  expect(missing).toEqual([]);
});

test('each text for a version without an account service takes the place of another', () => {
  const variants = [...zh.keys()].filter((key) => key.startsWith('withoutService.'));
  expect(variants.filter((key) => !zh.has(key.replace('withoutService.', '')))).toEqual([]);
});
