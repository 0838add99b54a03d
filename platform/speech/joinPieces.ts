import type { AsrWord } from './openRecogniser';

/** Scripts that write their words without blanks, or in signs that are read one by one. */
const SINGLE = '\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}';
const OPEN_END = new RegExp(`(?:(?![${SINGLE}])[\\p{L}\\p{N}]|[.!?;:,])$`, 'u');
const GOES_ON = new RegExp(`^(?![${SINGLE}])[\\p{L}\\p{N}]`, 'u');

/** The recogniser hears long words in several pieces (" chief", "tains"); here each becomes one word again. */
export function joinPieces(pieces: AsrWord[]): AsrWord[] {
  const words: AsrWord[] = [];
  for (const piece of pieces) {
    const last = words.at(-1);
    if (last && !piece.spaced && OPEN_END.test(last.word) && GOES_ON.test(piece.word)) {
      words[words.length - 1] = { ...last, word: last.word + piece.word, end: piece.end };
    } else words.push(piece);
  }
  return words;
}
