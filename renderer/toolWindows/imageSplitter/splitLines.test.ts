/*
 * Checks the arithmetic of the lines without a page: how percentages become pixel pieces, and
 * which lines survive a change of their number.
 */
import { expect, test } from 'vitest';
import { cutsOf, evenLines, piecesBetween, withLineAt, withParts } from './splitLines';

/**
 * Cuts a picture of 1000×600 and writes each piece as its name, size and offset.
 */
const pieces = (columns: readonly number[], rows: readonly number[]) =>
  piecesBetween(cutsOf(columns, 1000), cutsOf(rows, 600)).map(
    ({ name, x, y, width, height }) => `${name} ${width}×${height}+${x}+${y}`,
  );

test('a picture falls into pieces to the pixel', () => {
  expect(pieces(evenLines(3), evenLines(2))).toEqual([
    'split_r1_c1.png 333×300+0+0',
    'split_r1_c2.png 334×300+333+0',
    'split_r1_c3.png 333×300+667+0',
    'split_r2_c1.png 333×300+0+300',
    'split_r2_c2.png 334×300+333+300',
    'split_r2_c3.png 333×300+667+300',
  ]);
  expect(pieces([], [])).toEqual(['split_r1_c1.png 1000×600+0+0']);
  // The second line was moved before the first.
  expect(pieces([60, 40], [])).toEqual(['split_r1_c1.png 600×600+0+0', 'split_r1_c3.png 600×600+400+0']);
});

test('lines that were moved stay when their number changes', () => {
  const moved = withLineAt(evenLines(2), 0, 30);
  expect(withParts(moved, 4)).toEqual([30, 50, 75]);
  expect(withParts([30, 50, 75], 2)).toEqual([30]);
  // The even lines still to come would begin at 25, before 30, so the remaining 70 percent is
  // shared out in seven steps of 10.
  expect(withParts([30], 8)).toEqual([30, 40, 50, 60, 70, 80, 90]);
  expect(withParts([50], 4)).toEqual([25, 50, 75]);
  expect([withLineAt([50], 0, -8), withLineAt([50], 0, 130)]).toEqual([[2], [98]]);
});
