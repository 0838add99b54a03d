import { joinPieces } from './joinPieces';
import type { AsrWord } from './openRecogniser';

export interface AsrChunk {
  /** Where the chunk begins in the whole recording, in seconds. */
  offset: number;
  words: AsrWord[];
}

/**
 * Puts the words of chunks that overlap by `overlap` seconds on one timeline. A word that both neighbours heard, told
 * by its text and by its times, is kept once; one that is said again and again is kept as often as it was heard. Words
 * that were heard in pieces come whole.
 */
export function mergeChunkWords(chunks: AsrChunk[], overlap: number): AsrWord[] {
  let merged: AsrWord[] = [];
  for (const { offset, words } of chunks) {
    const before = merged;
    const moved = words.map((word) => ({ ...word, start: word.start + offset, end: word.end + offset }));
    const fresh = moved.filter(
      ({ word, start, end }) =>
        start >= offset + overlap ||
        !before.some(
          (other) =>
            other.word === word &&
            Math.abs(other.start - start) <= overlap &&
            Math.abs(other.end - end) <= overlap,
        ),
    );
    merged = [...before, ...fresh];
  }
  return joinPieces(merged);
}

/** The words as one text. */
export function textOfWords(words: AsrWord[]): string {
  return words
    .map(({ word, spaced }) => (spaced ? ` ${word}` : word))
    .join('')
    .trim();
}
