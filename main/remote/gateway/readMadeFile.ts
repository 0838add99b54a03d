import querystring from 'node:querystring';
import { textOf } from '../../../common/json';

/** What a service makes at once comes with its answer, or lies at an address. */
export type MadeFile = { url: string } | { bytes: Buffer };

const BASE64 = /^[\w+/=\s-]+$/;

/**
 * Reads the fields of an answer in which a medium may be, the likeliest first. Services mix them up: each may hold an
 * address, a data URL or the medium's letters alone.
 */
export function readMadeFile(...fields: unknown[]): MadeFile | undefined {
  for (const field of fields) {
    const text = textOf(field)?.trim();
    if (!text) continue;
    if (/^https?:/i.test(text) && URL.canParse(text)) return { url: text };
    const [head = '', base64] = /^data:[^,]{0,200}?(;base64)?,/i.exec(text) ?? [];
    const letters = text.slice(head.length);
    if (head && !base64) return { bytes: Buffer.from(querystring.unescape(letters)) };
    // One look at the start is enough: a film has millions of them.
    if (head || BASE64.test(letters.slice(0, 100))) return { bytes: Buffer.from(letters, 'base64') };
  }
  return undefined;
}
