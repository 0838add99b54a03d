import { analyse } from 'chardet';

/** Those in which a letter may be a pair of bytes. Without a proof of its own such a name says nothing. */
const ENCODINGS_WITH_PAIRS = /^(big5|shift_jis|euc-|gb|iso-2022|utf-)/i;

/**
 * The encoding of a text that is no UTF-8: that of older Chinese programs, unless the bytes bear out another one.
 * By itself the detector takes half of all lists of Chinese names for something else.
 */
export function guessEncoding(bytes: Uint8Array): string {
  const [{ name } = { name: '' }] = analyse(bytes);
  const { pairs, alone } = readPairs(bytes);
  const share = (belongs: (first: number, second: number) => boolean) =>
    pairs.length === 0 ? 0 : pairs.filter((pair) => belongs(pair >> 8, pair & 0xff)).length / pairs.length;
  const common = share(isCommon);

  if (name === 'Big5' && common < 0.5 && share((first) => first >= 0xa1 && first <= 0xc6) > 0.9) return name;
  if (name === 'Shift_JIS' && share(isKana) > 0.2) return name;
  if (name === 'EUC-KR') {
    const korean = share((first) => (first >= 0xb0 && first <= 0xc8) || (first >= 0xa1 && first <= 0xa3));
    if (korean > 0.95 && new Set(pairs).size >= 30) return name;
  }
  const isBroken = alone / (alone + pairs.length) > 0.05 && common < 0.7;
  const isOfSingleBytes = share((_, second) => second < 0x80) > 0.5 && common < 0.05;
  if (!isBroken && !isOfSingleBytes) return 'gb18030';
  return ENCODINGS_WITH_PAIRS.test(name) || !isKnown(name) ? 'windows-1252' : name;
}

/** The bytes beyond ASCII as GB 18030 reads them: letters of two bytes, and those that begin none. */
function readPairs(bytes: Uint8Array): { pairs: number[]; alone: number } {
  const pairs: number[] = [];
  let alone = 0;
  for (let at = 0; at < bytes.length; at++) {
    const first = bytes[at]!;
    const second = bytes[at + 1] ?? 0;
    // 0x80 is "€".
    if (first <= 0x80) continue;
    if (first === 0xff || second < 0x30 || second === 0x7f || second === 0xff) alone++;
    else if (second >= 0x40) {
      pairs.push((first << 8) | second);
      at++;
    } else if (second <= 0x39 && isFourBytes(bytes, at)) at += 3;
    else alone++;
  }
  return { pairs, alone };
}

function isFourBytes(bytes: Uint8Array, at: number): boolean {
  const [third = 0, fourth = 0] = bytes.subarray(at + 2, at + 4);
  return third > 0x80 && third < 0xff && fourth >= 0x30 && fourth <= 0x39;
}

/** Whether a Chinese text is made of such letters: the usual characters and marks. */
function isCommon(first: number, second: number): boolean {
  const isUsual = (first >= 0xb0 && first <= 0xd7) || (first >= 0xa1 && first <= 0xa3);
  return first === 0xa8 || (isUsual && second >= 0xa1);
}

function isKana(first: number, second: number): boolean {
  const pair = (first << 8) | second;
  return (pair >= 0x829f && pair <= 0x82f1) || (pair >= 0x8340 && pair <= 0x8396);
}

function isKnown(name: string): boolean {
  try {
    return new TextDecoder(name) !== undefined;
  } catch {
    return false;
  }
}
