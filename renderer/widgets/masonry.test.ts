/*
 * Checks how pictures are sorted into frames by width over height, and where the wall then puts
 * them. The layout is tested by rules that hold at several widths, and once by exact places that
 * can be worked out by hand.
 */
import { expect, test } from 'vitest';
import { type AspectBucket, classifyAspectBucket, layoutMasonry } from './masonry';

// 1.55 and 0.7 lie right on a limit and belong to the wider frame; a missing side counts as
// square.
test.each([
  [1550, 1000, 'wide'],
  [1600, 1200, 'landscape'],
  [1000, 1000, 'square'],
  [700, 1000, 'portrait'],
  [1080, 1920, 'tall'],
  [0, 100, 'square'],
])('%i × %i is %s', (width, height, bucket) => {
  expect(classifyAspectBucket(width, height)).toBe(bucket);
});

const buckets: AspectBucket[] = ['wide', 'tall', 'square', 'portrait', 'landscape'];
/**
 * Five items in a row get five different frames, in another order than the list.
 */
const bucketOf = (item: number) => buckets[(item * 7) % 5]!;
const page = (number: number) => Array.from({ length: 16 }, (_, index) => number * 16 + index);
const pages = [page(0), page(1), page(2)];

// These widths give three columns, two, and one that is narrower than the minimum.
test.each([1200, 700, 120])('in %i px no two pictures overlap or leave the wall', (width) => {
  const { cells, totalHeight } = layoutMasonry(pages, bucketOf, width);
  expect(cells.map(({ item }) => item).toSorted((a, b) => a - b)).toEqual(pages.flat());
  for (const [index, a] of cells.entries()) {
    expect(a.left).toBeGreaterThanOrEqual(0);
    expect(a.left + a.width).toBeLessThanOrEqual(width + 0.01);
    expect(a.top + a.height).toBeLessThanOrEqual(totalHeight + 0.01);
    for (const b of cells.slice(index + 1)) {
      const apart =
        a.left + a.width < b.left ||
        b.left + b.width < a.left ||
        a.top + a.height < b.top ||
        b.top + b.height < a.top;
      expect(apart).toBe(true);
    }
  }
});

// Two columns of 328: a pair gets 160 each, and the odd one is 328 / (3 / 4), about 437 high.
test('upright pictures stand in pairs, the odd one is cropped, and more of them move nothing', () => {
  const isTall = (_: string): AspectBucket => (_.startsWith('tall') ? 'tall' : 'wide');
  const first = ['tall 1', 'wide', 'tall 2', 'tall 3'];
  const { cells } = layoutMasonry([first], isTall, 336 * 2 - 8);
  const places = cells.map(({ item, left, width, height }) => [item, left, width, Math.round(height)]);
  expect(places).toEqual([
    ['tall 1', 0, 160, 284],
    ['tall 2', 168, 160, 284],
    ['wide', 336, 328, 185],
    ['tall 3', 336, 328, 437],
  ]);
  expect(layoutMasonry([first, ['tall 4']], isTall, 336 * 2 - 8).cells.slice(0, 4)).toEqual(cells);
});
