// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { documentOrderRank } from './documentOrderRank';

// The first row shows a known file name beating the displayed one; the second has 分镜 win over 脚本.
test.each([
  ['episodes/ep-001/Script.md', 'x', 2],
  ['a.md', '分镜脚本', 3],
  ['a.md', 'Topic ideas', 0],
  ['a.md', 'Notes', 5],
])('%s, shown as %s, has rank %i', (relativePath, displayName, rank) => {
  expect(documentOrderRank({ relativePath, displayName })).toBe(rank);
});
