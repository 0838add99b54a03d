import { expect, test } from 'vitest';
import { type AspectBucket, classifyAspectBucket, layoutMasonry, pickMasonryColumn } from './masonry';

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

test('an item goes where it lies highest, the leftmost place first', () => {
  expect(pickMasonryColumn([10, 5, 5, 20], 2)).toBe(1);
  expect(pickMasonryColumn([10, 5, 5, 20], 1)).toBe(1);
});

test.each([1200, 700, 120])('in %i px no two pictures overlap or leave the container', (width) => {
  const buckets: AspectBucket[] = ['wide', 'tall', 'square', 'portrait', 'landscape'];
  const items = Array.from({ length: 40 }, (_, index) => buckets[(index * 7) % 5] as AspectBucket);
  const { items: cells, totalHeight } = layoutMasonry(items, (bucket) => bucket, width);
  expect(cells).toHaveLength(40);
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
