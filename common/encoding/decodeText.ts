import { guessEncoding } from './guessEncoding';

/** The text of a file from any office: UTF-8, or what older programs write, first of all Chinese ones. */
export function decodeText(bytes: ArrayBuffer | Uint8Array): string {
  const marked = markedEncodingOf(bytes);
  if (marked) return new TextDecoder(marked).decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    const encoding = guessEncoding(new Uint8Array(bytes));
    // Node.js 20 loses the quotation marks of "windows-1252" where it need not expect more of the text.
    return new TextDecoder(encoding).decode(bytes, { stream: encoding.startsWith('windows-') });
  }
}

/** UTF-16 begins with a mark, and is the only text that may hold bytes of 0. */
export function markedEncodingOf(bytes: ArrayBuffer | Uint8Array): 'utf-16le' | 'utf-16be' | undefined {
  const [first, second] = new Uint8Array(bytes.slice(0, 2));
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  return first === 0xfe && second === 0xff ? 'utf-16be' : undefined;
}
