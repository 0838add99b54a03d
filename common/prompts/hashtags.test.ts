/*
 * Checks that cutting keeps every character and carets find hashtags.
 */
import { expect, test } from 'vitest';
import { findHashtagAtCaret, tokenizeHashtags } from '.';

// In ",##晚霞" the first sign has no letter right after it, so it stays with the comma.
test.each([
  ['', ['']],
  ['海边的#日落 慢镜头', ['海边的', '#日落', ' 慢镜头']],
  ['a#b_1,##晚霞', ['a', '#b_1', ',#', '#晚霞']],
  ['C# 与 #!', ['C# 与 #!']],
])('"%s" is cut into hashtags and what lies between', (text, pieces) => {
  expect(tokenizeHashtags(text).map(({ value }) => value)).toEqual(pieces);
});

test('a caret is on a hashtag from its sign to its last letter', () => {
  // The hashtag starts at 2 and ends before 5.
  const carets = [1, 2, 4, 5].map((caret) => findHashtagAtCaret('看 #日落 看', caret)?.keyword);
  expect(carets).toEqual([undefined, '日落', '日落', undefined]);
});
