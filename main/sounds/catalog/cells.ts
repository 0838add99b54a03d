import { tryParseJson } from '../../../common/json';

// How the cells of the sound tables are read. What is missing or damaged never loses a whole sound.

export function textOr(cell: unknown, fallback: string): string {
  return cell === null || cell === undefined ? fallback : String(cell);
}

export function numberOr(cell: unknown, fallback: number): number {
  const number = cell === null || cell === undefined || cell === '' ? Number.NaN : Number(cell);
  return Number.isFinite(number) ? number : fallback;
}

/** The texts of a list, which may be written as JSON. */
export function textList(cell: unknown): string[] {
  const list = typeof cell === 'string' ? tryParseJson(cell) : cell;
  return Array.isArray(list) ? list.filter((item) => typeof item === 'string') : [];
}
