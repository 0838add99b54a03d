/*
 * Checks that each Bilibili tab key has a translation in English and Chinese, and that the tabs
 * keep their order.
 */
import { expect, test } from 'vitest';
import { translate } from '../../../common/text';
import { BILIBILI_COLLECT_TABS } from '..';

test.each([
  ['en', 'Links, User posts, Search, Favorites, Watch history'],
  ['zh', '链接, 账号投稿, 搜索, 收藏夹, 观看历史'],
] as const)('the tabs have their names in "%s"', (language, names) => {
  expect(BILIBILI_COLLECT_TABS.map(({ labelKey }) => translate(language, labelKey)).join(', ')).toBe(names);
});
