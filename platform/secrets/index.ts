import { HIDDEN, isHidden } from './hidden';
import { hideNamed } from './hideNamed';
import { kindOf } from './names';

export { kindOf };

/** What the program itself signs in with may look like any other word. */
const known = new Set<string>();
/** Some gateways take any word for a key: "none" must not vanish from every text. */
const SHORTEST_KNOWN = 8;

/** From now on no text that passes here shows this one. A header's value may be given as it is. */
export function rememberSecret(value: string): void {
  const secret = value.replace(/^(?:bearer|basic)\s+/i, '').trim();
  if (secret.length >= SHORTEST_KNOWN) known.add(secret);
}

export function hideKnown(text: string): string {
  let rest = text;
  for (const secret of known) rest = rest.replaceAll(secret, HIDDEN);
  return rest;
}

/** Keys of services that mark them, and signed tokens. */
const FORMED =
  /\b(?:(?:sk|rh)-[\w.-]{8,}|(?:pk|rk|gh[opsur]|github_pat|glpat|xox[abeprs])[-_][\w-]{8,}|(?:AKIA|LTAI|AIza)\w{12,}|eyJ[\w.-]{8,})/gi;

/** As in a header. Both are words too. */
const AUTHORIZED = /\b(bearer\s+|basic\s+)([\w.~+/=-]{8,})/gi;

/** Up to its end, or to that of the text in which it is quoted. */
const PRIVATE_KEY = /(-----BEGIN [A-Z ]{0,30}PRIVATE KEY-----)[^"'`<]*?(?=-----END|["'`<]|$)/g;

/** Also where the text was cut off within it; a port or a place for one is none. */
const URL_PASSWORD = /(:\/\/[^\s/:@"'`\\[]*:)(?!\d+(?:["'`\\]|$)|[$<{])[^\s/"'`\\]+(@|(?=["'`\\]|$))/g;

/** Makes an address open to everybody who reads it. */
const URL_SIGNATURE = /([?&][\w-]*sig(?:nature)?=)[^\s&#"'`\\]+/gi;

/** A name and its value as two members, as lists of headers and variables have them; also within other texts. */
const PAIR =
  /(?<!\\)(\\*["'])(name|key)\1((?:\s|\\{1,9}n)*:(?:\s|\\{1,9}n)*\1)([^"'\\]{1,80})(\1(?:\s|\\{1,9}n)*,(?:\s|\\{1,9}n)*\1value\1(?:\s|\\{1,9}n)*:(?:\s|\\{1,9}n)*\1)((?:(?!\1)[\s\S])+)/g;

/**
 * Hides the known secrets, and all that shows by its form, its name or its place that it is one. Texts from outside
 * may be long: each expression here needs time in proportion to their length, whatever they hold.
 */
export function hideSecrets(text: string): string {
  return hideShown(hideKnown(text));
}

/** Whether a text shows by itself that it holds a secret, as an address with a password in it does. */
export function showsSecret(text: string): boolean {
  return hideShown(text) !== text;
}

function hideShown(text: string): string {
  const rest = text
    .replace(PRIVATE_KEY, `$1${HIDDEN}`)
    .replace(URL_PASSWORD, `$1${HIDDEN}$2`)
    .replace(URL_SIGNATURE, `$1${HIDDEN}`)
    .replace(FORMED, shorten)
    .replace(AUTHORIZED, (whole, scheme, value) =>
      !isHidden(value) && (/\d|=$|[a-z][A-Z]/.test(value) || (/^bearer/i.test(scheme) && value.length >= 16))
        ? scheme + HIDDEN
        : whole,
    )
    .replace(PAIR, (whole, quote, member, colon, name, between) =>
      kindOf(name) ? quote + member + quote + colon + name + between + HIDDEN : whole,
    );
  return hideNamed(rest);
}

/** For logs and reports: shortens, besides, every long word that may be an id or a key. */
export function maskSecrets(text: string): string {
  return hideSecrets(text).replace(/\b[A-Za-z0-9][A-Za-z0-9._-]{20,}/g, (word) =>
    /[A-Za-z]/.test(word) && /\d/.test(word) && !/^www\./i.test(word) ? shorten(word) : word,
  );
}

/** The value of a record's member, or what stands in its place when the name says that it is a secret. */
export function hideMember(name: string, value: unknown): unknown {
  const kind = kindOf(name);
  if (!kind && Array.isArray(value)) return value.map(hideArgument);
  if (!kind || value === null || value === undefined || typeof value === 'boolean') return value;
  if (typeof value === 'object') return holdsText(value) ? HIDDEN : value;
  return kind.isCounted && /^\d*$/.test(String(value)) ? value : HIDDEN;
}

/** What follows an option such as "--api-key" in a command's list of arguments. */
function hideArgument(value: unknown, index: number, list: unknown[]): unknown {
  const before = index > 0 ? list[index - 1] : undefined;
  return typeof before === 'string' && before.startsWith('--') ? hideMember(before.slice(2), value) : value;
}

function holdsText(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return typeof value === 'string';
  return Object.values(value).some(holdsText);
}

function shorten(value: string): string {
  return value.length <= 8 ? '*'.repeat(value.length) : `${value.slice(0, 4)}...${value.slice(-4)}`;
}
