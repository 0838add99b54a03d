import { segmentQuery } from './segmentText';

/** One thing that a search asks for. */
export interface SearchWord {
  /** The ways to write it; any of them will do. */
  forms: string[];
  /** Says nothing of what happens: "the", "声音". */
  isFiller: boolean;
  /** A Chinese character that may stand inside of a longer word. */
  isPart?: true;
}

const FILLERS = new Set([
  ...['a', 'an', 'the', 'of', 'in', 'on', 'at', 'to', 'and', 'or', 'with', 'for', 'from', 'by', 'as', 'into'],
  ...['onto', 'is', 'are', 'being', 'some', 'someone', 'something', 'it', 'its', 'his', 'her', 'their'],
  ...['sound', 'sounds', 'effect', 'effects', 'sfx'],
  ...[
    '声音',
    '响声',
    '叫声',
    '一个',
    '一只',
    '一声',
    '一阵',
    '一些',
    '一下',
    '正在',
    '里面',
    '上面',
    '在',
    '着',
    '声',
  ],
]);

/** What a search asks for, word by word. */
export function searchWordsOf(prompt: string): SearchWord[] {
  const words = segmentQuery(prompt).filter((word) => /[\p{L}\p{N}]/u.test(word));
  // "敲门声" is the sound of "敲门", which the dictionary gives beside it.
  const wanted = words.filter((word) => !(word.endsWith('声') && words.includes(word.slice(0, -1))));
  if (wanted.length > 0) {
    return wanted.map((word) => ({ forms: formsOf(word), isFiller: FILLERS.has(word) }));
  }
  const signs = new Set(prompt.replaceAll('音效', '').match(/\p{Script=Han}/gu));
  return [...signs]
    .filter((sign) => !['的', '了', '和'].includes(sign))
    .map((sign) => ({ forms: [sign], isFiller: FILLERS.has(sign), isPart: true }));
}

/** An English word with its usual endings: "slamming" also finds "slam" and "slams". Some are no words, which harms nothing. */
export function formsOf(word: string): string[] {
  if (!/^[a-z]{3,}$/.test(word)) return [word];
  const stems = new Set([word]);
  const [, stem = ''] = /^(.{3,}?)(?:ing|ed|es|s)$/.exec(word) ?? [];
  if (stem && !word.endsWith('ss')) {
    stems.add(stem);
    if (/(?:ing|ed)$/.test(word)) stems.add(`${stem}e`);
    if (/([^aeiou])\1$/.test(stem)) stems.add(stem.slice(0, -1));
    if (/s$/.test(word)) stems.add(word.slice(0, -1));
  }
  const forms = [...stems].flatMap((base) => {
    const bare = base.replace(/e$/, '');
    const doubled = /[^aeiou][aeiou][bdgklmnprt]$/.test(base) ? [`${base}${base.at(-1)}`] : [];
    return [base, `${base}s`, `${base}es`, ...[bare, ...doubled].flatMap((it) => [`${it}ing`, `${it}ed`])];
  });
  return [...new Set(forms)];
}
