import { createRequire } from 'node:module';
import type { Jieba } from '@node-rs/jieba';

const load = createRequire(import.meta.url);

/** In every search and every sound's name, so that they tell nothing apart. */
const STOP_WORDS = new Set(['的', '了', '和', '音效']);

let jieba: Jieba | undefined;

/**
 * The words of a text, repeats included. Chinese is cut by the dictionary, a long word together with the shorter ones
 * inside it; of anything with Latin letters or digits, their runs stay.
 */
function wordsOf(text: string): string[] {
  jieba ??= openDictionary();
  return jieba.cutForSearch(text, false).flatMap((token) => {
    const word = token.trim().toLowerCase();
    const runs = word.match(/[a-z0-9]{2,}/g);
    return runs ?? (word && !STOP_WORDS.has(word) ? [word] : []);
  });
}

/** It takes a moment, and most runs of the program search for nothing. */
function openDictionary(): Jieba {
  const { Jieba } = load('@node-rs/jieba') as typeof import('@node-rs/jieba');
  return Jieba.withDict(load('@node-rs/jieba/dict.js').dict);
}

/** What the text index holds of a text: its words with blanks between them. */
export function segmentForIndex(text: string): string {
  return wordsOf(text).join(' ');
}

/** The words to look for, each once. Single Chinese characters are in too many words to tell much. */
export function segmentQuery(text: string): string[] {
  return [...new Set(wordsOf(text))].filter((word) => !/^\p{Script=Han}$/u.test(word));
}
