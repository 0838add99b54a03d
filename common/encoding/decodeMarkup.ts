import { decodeText } from './decodeText';

/** The text of a web page or feed, in the encoding that its server or its own head names, if they do. */
export function decodeMarkup(bytes: Uint8Array, contentType = ''): string {
  const head = new TextDecoder('latin1').decode(bytes.subarray(0, 1024));
  const [, name] = /(?:charset|encoding)\s*=\s*["']?([\w-]+)/i.exec(contentType + head) ?? [];
  try {
    return name ? new TextDecoder(name, { fatal: true }).decode(bytes) : decodeText(bytes);
  } catch {
    return decodeText(bytes);
  }
}
