import { joinAsrWordTexts, type SpokenWord } from './joinWords';

/** One subtitle. */
export interface SubtitleLine {
  /** Seconds. */
  start: number;
  end: number;
  text: string;
}

/** What ends a subtitle: a pause, its length in time or in letters. */
export const PAUSE_SEC = 0.85;
const LONGEST_SEC = 10;
const MOST_LETTERS = 42;
/** From this length on it ends at a comma. */
const CLAUSE_LETTERS = 22;

/** Recognised words as subtitles. */
export function groupAsrWords(words: readonly SpokenWord[]): SubtitleLine[] {
  const lines: SubtitleLine[] = [];
  let cue: SpokenWord[] = [];
  for (const [index, word] of words.entries()) {
    cue.push(word);
    const next = words[index + 1];
    if (next && !endsCue(cue, next)) continue;
    lines.push({ start: cue[0]!.start, end: word.end, text: joinAsrWordTexts(cue).trim() });
    cue = [];
  }
  return lines;
}

function endsCue(cue: SpokenWord[], next: SpokenWord): boolean {
  const last = cue.at(-1)!;
  if (/[.!?。！？]\s*$/.test(last.word)) return true;
  if (next.start - last.end >= PAUSE_SEC || last.end - cue[0]!.start >= LONGEST_SEC) return true;
  const { length } = joinAsrWordTexts(cue);
  return length >= MOST_LETTERS || (length >= CLAUSE_LETTERS && /[，,；;]\s*$/.test(last.word));
}
