import { isHidden } from './hidden';
import { type Kind, kindOf } from './names';
import { endOfQuoted, ownSlashes } from './quotes';

/** Where a value stands. */
export interface Place {
  kind: Kind;
  /** The name's closing quote, with the backslashes that tell how deep it lies in other texts. */
  quote: string;
  isHeader: boolean;
  isInUrl: boolean;
  /** Nothing but "=" lies between, as in settings and commands. */
  isTight: boolean;
  /** What follows may be a sentence. */
  isProse: boolean;
}

interface Found {
  /** Start and end of each text to hide. */
  secrets: [number, number][];
  /** Where to go on. */
  end: number;
}

const LONGEST_LOOK = 200;
/** The beginnings of headers' values, which go on to the end of the line. */
const HEADER = /^(?:(?:bearer|basic|digest|token|apikey|oauth|negotiate|aws4\S*)\s|\S*=)/i;
/** Types and the like, as in code. */
const NO_VALUE = /^(?:true|false|null|undefined|none|string|number|boolean)\b/i;
const COUNT = /^[\d._]*(?:[,;)}\]&]|$)/;
/** Not the secret, but where code gets it from. */
const CODE = /^(?:(?:await|async|new|typeof|keyof)\s|\(|[\w$.?!]+\()/;
const REFERENCE = /^[a-z_$][\w$]*(?:[?!]?\.[a-z_$][\w$]*)+(?=[\s,;)}\]]|$)/i;
/** No word that somebody has written. */
const MADE = /^(?:(?=\S*\d)(?=\S*[a-z])\S{8,}|\S{24,})$/i;

/** What is to be hidden of the value that begins there. */
export function secretsAt(text: string, start: number, place: Place): Found {
  return /[[{]/.test(text.charAt(start)) ? textsWithin(text, start, place) : valueAt(text, start, place);
}

function valueAt(text: string, start: number, place: Place): Found {
  const quote = /^\\*["'`]/.exec(text.slice(start, start + LONGEST_LOOK))?.[0] ?? '';
  const first = start + quote.length;
  const endIn = (whole: string, from: number) =>
    quote ? endOfQuoted(whole, from, quote) : endOfBare(whole, from, place);
  // Looked at before its end is searched for: a long text may be full of names.
  const head = text.slice(first, first + LONGEST_LOOK);
  const value = head.slice(0, endIn(head, 0));
  const isOpen =
    isNoSecret(value, place) ||
    (!quote && (NO_VALUE.test(value) || (!place.isTight && isFromCode(head)))) ||
    (place.isProse &&
      !(/["']$/.test(quote) ? /^\S+$/ : MADE).test(value) &&
      !(place.isHeader && HEADER.test(value)));
  return isOpen ? { secrets: [], end: first } : { secrets: [[first, endIn(text, first)]], end: first };
}

/** Nothing, hidden before, put together by code, or a mere number. */
function isNoSecret(value: string, { kind, quote }: Place): boolean {
  return (
    value === '' ||
    isHidden(value) ||
    (!quote && value.includes('${')) ||
    (kind.isCounted && COUNT.test(value))
  );
}

function isFromCode(text: string): boolean {
  return CODE.test(text) || kindOf(REFERENCE.exec(text)?.[0] ?? '') !== undefined;
}

/** Every text in a list or record that has such a name. */
function textsWithin(text: string, start: number, place: Place): Found {
  const secrets: Found['secrets'] = [];
  const signs = /["'`[\]{}]/g;
  signs.lastIndex = start;
  let depth = 0;
  for (let sign = signs.exec(text); sign; sign = signs.exec(text)) {
    const { index, 0: character } = sign;
    if (/[[{]/.test(character)) depth++;
    else if (/[\]}]/.test(character)) depth--;
    else {
      const slashes = ownSlashes(text, index, start);
      // The text ends in which the list is quoted.
      if (place.quote && slashes < place.quote.length - 1) return { secrets, end: index - slashes };
      const end = endOfQuoted(text, index + 1, '\\'.repeat(slashes) + character);
      const value = text.slice(index + 1, Math.min(end, index + LONGEST_LOOK));
      signs.lastIndex = end + slashes + 1;
      const isName = /^\s*:/.test(text.slice(signs.lastIndex, signs.lastIndex + LONGEST_LOOK));
      if (!isName && !isNoSecret(value, place)) secrets.push([index + 1, end]);
    }
    if (depth === 0) return { secrets, end: signs.lastIndex };
  }
  return { secrets, end: text.length };
}

function endOfBare(text: string, from: number, { quote, isHeader, isInUrl }: Place): number {
  const isLine = isHeader && HEADER.test(text.slice(from, from + LONGEST_LOOK));
  const ends = isLine
    ? /[\r\n"'`]|\\["'`nr]/g
    : quote
      ? /[\s"'`,}\]\\]/g
      : isInUrl
        ? /[\s"'`&#]|\\["'`nrt]/g
        : /[\s"'`]|\\["'`nrt]/g;
  ends.lastIndex = from;
  let end = ends.exec(text)?.index ?? text.length;
  // An escaped quote or line break begins with its first backslash.
  while (end > from && text[end - 1] === '\\') end--;
  return end;
}
