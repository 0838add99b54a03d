// Texts within texts: each JSON text around another doubles its backslashes and adds one before each quote.

/** A quote ends what one with as many backslashes has begun; so does one with less, when the text was cut off. */
export function endOfQuoted(text: string, from: number, quote: string): number {
  const ends = quote.endsWith('"') ? /["\n]/g : quote.endsWith("'") ? /['\n]/g : /[`\n]/g;
  ends.lastIndex = from;
  for (let end = ends.exec(text); end; end = ends.exec(text)) {
    if (end[0] === '\n') return end.index;
    const slashes = ownSlashes(text, end.index, from);
    if (slashes < quote.length) return end.index - slashes;
  }
  return text.length;
}

/** The backslashes that belong to a quote: those before them stand for backslashes in the quoted text. */
export function ownSlashes(text: string, quote: number, from: number): number {
  let run = 0;
  while (quote - run > from && text[quote - run - 1] === '\\') run++;
  return (run ^ (run + 1)) >> 1;
}
