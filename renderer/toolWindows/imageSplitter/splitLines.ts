import { isSame } from '../../../common/json';

/** Lines across a picture, each in percent of its width or height, in the order of their making. */
export type Lines = readonly number[];

export const MOST_PARTS = 10;
const EDGE = 2;

/** Lines that cut what lies between `from` and the end into equal parts. */
export function evenLines(parts: number, from = 0): number[] {
  return Array.from({ length: parts - 1 }, (_, index) => from + ((index + 1) / parts) * (100 - from));
}

/** Lines that were moved stay where they are; new ones stand where they would if all were even, unless one is there. */
export function withParts(lines: Lines, parts: number): number[] {
  if (isSame(lines, evenLines(lines.length + 1))) return evenLines(parts);
  const kept = lines.slice(0, parts - 1);
  const last = Math.max(0, ...kept);
  const added = evenLines(parts).slice(kept.length);
  const isFree = added.every((percent) => percent > last);
  return [...kept, ...(isFree ? added : evenLines(added.length + 1, last))];
}

export function withLineAt(lines: Lines, index: number, percent: number): number[] {
  return lines.with(index, Math.min(100 - EDGE, Math.max(EDGE, percent)));
}

/** Where the cuts lie on a side of so many pixels, its ends included. */
export function cutsOf(lines: Lines, pixels: number): number[] {
  return [0, ...lines.map((percent) => Math.round((percent / 100) * pixels)), pixels];
}

export interface Piece {
  name: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

/** From top to bottom, each row from the left. Between two lines that have changed places there is no piece. */
export function piecesBetween(columns: readonly number[], rows: readonly number[]): Piece[] {
  return rows.slice(1).flatMap((bottom, row) =>
    columns.slice(1).flatMap((right, column) => {
      const [x, y] = [columns[column]!, rows[row]!];
      const [width, height] = [right - x, bottom - y];
      const name = `split_r${row + 1}_c${column + 1}.png`;
      return width > 0 && height > 0 ? [{ name, x, y, width, height }] : [];
    }),
  );
}
