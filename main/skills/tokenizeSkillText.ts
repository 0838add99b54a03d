/**
 * The words by which skills are found: runs of Latin letters and digits, then each character of every other script,
 * alone and with the one after it, because Chinese has no blanks between its words.
 */
export function tokenizeSkillText(text: string): string[] {
  const lower = text.toLowerCase();
  const rest = lower.replace(/[\0-\x7f\s]/g, '');
  const words: string[] = lower.match(/[a-z0-9_]+/g) ?? [];
  for (let place = 0; place < rest.length; place++) {
    words.push(rest[place]!);
    if (place + 1 < rest.length) words.push(rest.slice(place, place + 2));
  }
  return words;
}
