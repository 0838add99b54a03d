import { HIDDEN } from './hidden';
import { HAN_WORD, kindOf, WORD } from './names';
import { type Place, secretsAt } from './secretsAt';

/** A name with all that leads to its value: as in JSON at any depth, settings, headers, code and commands. */
const NAMED = new RegExp(
  `(?:${WORD})(?<=([\\w-]{0,64}(?:${HAN_WORD})?))(\\\\*["'\`])?([ \\t]*(?:[:：]|=>|=(?![=>]))[ \\t]*|\\s*,\\s*(?=\\\\*["'\`])|\\s+(?=[^\\s-]))`,
  'gi',
);

/** Hides the values of all names that say so. */
export function hideNamed(text: string): string {
  let shown = '';
  let from = 0;
  for (const match of text.matchAll(NAMED)) {
    const place = match.index < from ? undefined : placeOf(text, match);
    if (!place) continue;
    const start = match.index + match[0].length;
    const { secrets, end } = secretsAt(text, start, place);
    for (const [first, last] of secrets) {
      shown += text.slice(from, first) + HIDDEN;
      from = last;
    }
    shown += text.slice(from, end);
    from = Math.max(from, end);
  }
  return shown + text.slice(from);
}

function placeOf(
  text: string,
  { index, 0: lead, 1: found = '', 2: quote = '', 3: sign = '' }: RegExpExecArray,
): Place | undefined {
  const first = index + lead.length - sign.length - quote.length - found.length;
  const before = text.charAt(first - 1);
  // The letter of an escaped line break is none of the name's.
  const name = before === '\\' ? found.replace(/^[nrt]/, '') : found;
  const isOption = /^--[a-z]/i.test(name);
  if (!isOption && (!/[:：=]/.test(sign) || (!quote && sign.includes('=>')))) return undefined;
  const kind = kindOf(name.replace(/^-+/, ''));
  if (!kind) return undefined;
  return {
    kind,
    quote,
    isHeader: /(?:authorization|cookies?)$/i.test(name),
    isInUrl: /[?&]/.test(before),
    isTight: sign === '=',
    // Markdown explains names that stand in backticks.
    isProse: !isOption && sign !== '=' && (quote ? quote.endsWith('`') : kind.isWord),
  };
}
