/** The first so many letters of a text; a picture letter is never cut in half. */
export function cutText(text: string, length: number): string {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
}

/** The same with a mark, for whom half a text would pass for all of it. */
export function cutWithMark(text: string, length: number): string {
  return text.length > length ? `${cutText(text, length)} […]` : text;
}
