/*
 * Pins that only radicals are replaced: NFKC alone would also turn ① into 1.
 */
import { expect, test } from 'vitest';
import { withoutRadicals } from './withoutRadicals';

test('a PDF that names radicals is read in ordinary characters, and all else as it is', () => {
  expect(withoutRadicals('第⼀，⾃⼰写上⽇期；两个⻅证⼈。“Fi” ① ㍿')).toBe(
    '第一，自己写上日期；两个见证人。“Fi” ① ㍿',
  );
});
