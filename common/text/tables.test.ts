import { expect, test } from 'vitest';
import { EN_UI_STRINGS, listTexts, ZH_UI_STRINGS } from './tables';

const zh = new Map(listTexts(ZH_UI_STRINGS));
const en = new Map(listTexts(EN_UI_STRINGS));

const placeholders = (text: string) => [...new Set(text.match(/\{\{.*?\}\}/g))].sort().join(' ');

test('both languages hold the same keys with the same placeholders, and no text is empty', () => {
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
