/*
 * Checks the arithmetic of the virtual grid and list with worked numbers: sizes, the range of
 * items to lay out, and its limits.
 */
import { expect, test } from 'vitest';
import { layoutVirtualGrid, layoutVirtualList } from './virtualGrid';

const shape = { leastWidth: 180, gap: 8, pictureRatio: 3 / 4, belowPicture: 30, spareRows: 1 };

test('tiles share the width, and only rows near the view are laid out', () => {
  const view = { width: 1000, itemCount: 52, scrollTop: 400, viewportHeight: 300 };
  const grid = layoutVirtualGrid(shape, view);
  // Rows 2 to 3 are in view (400 / 183 and 700 / 183); one spare on each side gives rows 1 to 4,
  // items 5 up to 25.
  expect(grid).toMatchObject({ columns: 5, tileWidth: 193, rowHeight: 183, from: 5, to: 25 });
  expect(grid.totalHeight).toBe(11 * 183 - 8);
  expect(grid.placeOf(7)).toEqual({ top: 183, left: 2 * 201 });
  expect(layoutVirtualGrid(shape, { ...view, width: 100 })).toMatchObject({ columns: 1, tileWidth: 180 });
  // One row is left, so `from` stops at 1 * 5, past `to`: an empty range.
  expect(layoutVirtualGrid(shape, { ...view, itemCount: 3 })).toMatchObject({ from: 5, to: 3 });
});

test('a list begins below its header', () => {
  const rows = { headerHeight: 33, rowHeight: 45, spareRows: 2 };
  const view = { itemCount: 40, scrollTop: 33 + 450, viewportHeight: 90 };
  // Less the header, 450 / 45 is row 10; two spare rows make it 8.
  expect(layoutVirtualList(rows, view)).toEqual({ from: 8, to: 14, totalHeight: 1800 });
  expect(layoutVirtualList(rows, { ...view, itemCount: 0 })).toEqual({ from: 0, to: 0, totalHeight: 0 });
});
