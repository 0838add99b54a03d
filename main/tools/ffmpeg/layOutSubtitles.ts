/** Scripts that are written without spaces between words. */
const WITHOUT_SPACES =
  /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;
const TAG_OR_BREAK = /(\{[^}]*\}|\\[Nnh])/;
const AFTER_SPACE_OR_OPENING = /[\s\p{Ps}\p{Pi}]$/u;
/** Too narrow to be seen. */
const NARROW_SPACE = '{\\fscx1} {\\fscx100}';
const FIELDS_BEFORE_TEXT = 9;

const words = new Intl.Segmenter(undefined, { granularity: 'word' });

/**
 * Readies subtitles, written by FFmpeg as .ass, for every language. Their lines are broken only at spaces: between
 * words of scripts without them goes one that nobody sees. Each text runs in its own direction.
 */
export function layOutSubtitles(ass: string): string {
  return ass
    .split(/\r?\n/)
    .map((line) => {
      // The last value of a style is its encoding; -1 stands for the direction of the text itself.
      if (line.startsWith('Style:')) return line.replace(/,[^,]*$/, ',-1');
      if (!line.startsWith('Dialogue:')) return line;
      const fields = line.split(',');
      const text = fields.slice(FIELDS_BEFORE_TEXT).join(',');
      return [...fields.slice(0, FIELDS_BEFORE_TEXT), separateWords(text)].join(',');
    })
    .join('\n');
}

function separateWords(text: string): string {
  let before = '';
  return text
    .split(TAG_OR_BREAK)
    .map((part, at) => {
      if (at % 2 === 1) {
        // A new line begins: nothing stands before its first word.
        if (part.startsWith('\\')) before = '';
        return part;
      }
      let separated = '';
      for (const { segment } of words.segment(part)) {
        const isApart = before === '' || AFTER_SPACE_OR_OPENING.test(before);
        separated += !isApart && WITHOUT_SPACES.test(segment) ? NARROW_SPACE + segment : segment;
        before = segment;
      }
      return separated;
    })
    .join('');
}
