import type { AsrWord } from './openRecogniser';

export interface AsrChunk {
  /** Where the chunk begins in the whole recording, in seconds. */
  offset: number;
  words: AsrWord[];
}

/**
 * Puts the words of overlapping chunks on one timeline. A word that both neighbours heard, told by its text and by
 * times within `tolerance` seconds, is kept once.
 */
export function mergeChunkWords(chunks: AsrChunk[], tolerance: number): AsrWord[] {
  const merged: AsrWord[] = [];
  for (const { offset, words } of chunks) {
    for (const { word, start, end } of words) {
      const moved = { word, start: start + offset, end: end + offset };
      const isKnown = merged.some(
        (other) =>
          other.word === word &&
          Math.abs(other.start - moved.start) <= tolerance &&
          Math.abs(other.end - moved.end) <= tolerance,
      );
      if (!isKnown) merged.push(moved);
    }
  }
  return merged;
}
