export interface TextDifference {
  /** Of the earlier text, what `text` now stands for. */
  start: number;
  end: number;
  text: string;
}

/** The one stretch in which a text differs from an earlier one. */
export function differenceOf(before: string, after: string): TextDifference {
  const shorter = Math.min(before.length, after.length);
  const start = countAlike(shorter, (from, to) => before.slice(from, to) === after.slice(from, to));
  const endOf = (text: string, from: number, to: number) => text.slice(text.length - to, text.length - from);
  const same = countAlike(shorter - start, (from, to) => endOf(before, from, to) === endOf(after, from, to));
  return { start, end: before.length - same, text: after.slice(start, after.length - same) };
}

/** How many places are alike from the first one on. Long stretches at once: letter by letter takes many times longer. */
function countAlike(places: number, areAlike: (from: number, to: number) => boolean): number {
  let alike = 0;
  for (let stretch = 4096; stretch >= 1; stretch /= 16) {
    while (alike + stretch <= places && areAlike(alike, alike + stretch)) alike += stretch;
  }
  return alike;
}
