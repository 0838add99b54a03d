/** A word as speech recognition hears it. */
export interface SpokenWord {
  word: string;
  /** Seconds from the start of the recording. */
  start: number;
  end: number;
  /** The recogniser heard a space before it. */
  spaced?: true;
}

const SINGLE = '[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}]';
const ENDS_SINGLE = new RegExp(`${SINGLE}$`, 'u');
const BEGINS_SINGLE = new RegExp(`^${SINGLE}`, 'u');

/** Whether a space stands between a text and the word after it: never around Chinese, Japanese and Korean letters. */
export function needsSpaceBetweenWords(text: string, word: string): boolean {
  if (ENDS_SINGLE.test(text) || BEGINS_SINGLE.test(word)) return false;
  return /[\p{L}\p{N}.!?;:,]$/u.test(text) && /^[\p{L}\p{N}]/u.test(word);
}

export function joinAsrWords(text: string, word: string): string {
  return needsSpaceBetweenWords(text, word) ? `${text} ${word}` : text + word;
}

/** The words as one text. Korean has spaces where they were heard: its letters alone do not tell. */
export function joinAsrWordTexts(words: readonly SpokenWord[]): string {
  return words.reduce((text, { word, spaced }) => {
    const isKorean = /\p{Script=Hangul}$/u.test(text) || /^\p{Script=Hangul}/u.test(word);
    return text && spaced && isKorean ? `${text} ${word}` : joinAsrWords(text, word);
  }, '');
}
