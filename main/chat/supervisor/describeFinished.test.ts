/*
 * Follows one project through the stages of an article: none yet, one without pictures, one with a
 * similar file name, and one that shows the picture. The canvas stays the same throughout, so each
 * change in the answer comes from article.md alone.
 */
import { beforeEach, expect, test } from 'vitest';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { describeFinished } from './describeFinished';

const picture = (id: string, data: object = { resultImageUrl: `asset://p1/images/${id}.png` }) => ({
  ...{ id, type: 'aiImage', position: { x: 0, y: 0 }, data: { label: id, ...data } },
});

beforeEach(async () => {
  useFreshHome();
  await makeProject();
});

test('an article hears of the pictures that were made for it, until it shows them', async () => {
  const board = {
    id: 'board',
    type: 'storyboard',
    position: { x: 0, y: 0 },
    data: { shots: [{ id: 's1' }] },
  };
  // Only "cat" should be offered: "late" has no address, "frame" hangs on a shot, and "cast" feeds
  // "frame".
  const nodes = [board, picture('cat'), picture('late', {}), picture('frame'), picture('cast')];
  const edges = [
    { id: '1', source: 'board', sourceHandle: 'shot-s1', target: 'frame' },
    { id: '2', source: 'cast', target: 'frame' },
  ];
  putFile('p1', 'canvas.json', JSON.stringify({ nodes, edges }));
  expect(await describeFinished('p1')).toBeUndefined();
  putFile('p1', 'article.md', '# Cats');
  const told = await describeFinished('p1');
  expect(told).toContain('“cat” asset://p1/images/cat.png。');
  expect(told).not.toMatch(/late|frame|cast/);
  // "wildcat.png" ends in "cat.png", but the search is for "/cat.png", so the cat still counts as
  // unused.
  putFile('p1', 'article.md', '# Cats\n\n![Another](asset://p1/images/wildcat.png)');
  expect(await describeFinished('p1')).toContain('“cat”');
  putFile('p1', 'article.md', '# Cats\n\n![A cat](asset://p1/images/cat.png)');
  expect(await describeFinished('p1')).toBe('已经做好：文章 article.md。');
});
