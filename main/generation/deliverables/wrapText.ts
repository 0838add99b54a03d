// Chinese and Japanese have no spaces: a line may end after each character. Their full-width marks count as such.
const WIDE = '[\\p{Script=Han}\\u3000-\\u30ff\\uff00-\\uff60]';
const OPENING = '[\\p{Ps}\\p{Pi}]';
/** What no line begins with. */
const CLOSING = '[\\p{Pe}\\p{Pf}、。，．：；！？…—～·ー,.:;!?%]';
const BREAKS = new RegExp(`(?<!${OPENING})(?!${CLOSING})(?:(?<=${WIDE})|(?=${WIDE}))`, 'u');

/** Lines that are no wider than `maxWidth`. `widthOf` measures a text. */
export function wrapText(text: string, widthOf: (text: string) => number, maxWidth: number): string[] {
  const lines: string[] = [];
  let line = '';
  let width = 0;
  const add = (piece: string, gap: string) => {
    let added = (line && gap) + piece;
    if (line && width + widthOf(added) > maxWidth) {
      lines.push(line);
      [line, width, added] = ['', 0, piece];
    }
    line += added;
    width += widthOf(added);
  };
  for (const word of text.trim().split(/\s+/)) {
    const pieces = word.split(BREAKS).flatMap((piece) => (widthOf(piece) > maxWidth ? [...piece] : [piece]));
    for (const [index, piece] of pieces.entries()) add(piece, index === 0 ? ' ' : '');
  }
  return [...lines, line];
}
