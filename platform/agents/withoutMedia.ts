const LEFT_OUT = '[left out]';

/** Also within the JSON text of another value, where slashes are escaped. */
const MEDIA_HEAD = /data:(?:image|audio|video|font)\\{0,7}\/[\w.+-]+(?:;[\w.=+-]+)*,/gi;
const BASE64_HEAD = /data:(?:image|audio|video|font)\\{0,7}\/[\w.+-]+(?:;[\w.=+-]+)*;base64,/gi;
const BASE64_END = /[^\w+/=%\\-]|\\(?!\\{0,7}\/)/g;
/** Pictures may also be written as text with escapes. Plain markup counts as text. */
const ESCAPED_END = /[^\w%.~!*:@&=+$,/?#;-]/g;

/** The text without the data of pictures, sound and fonts embedded in it, as in Markdown: for whatever is stored. */
export function withoutMedia(text: string): string {
  return cutMedia(text, MEDIA_HEAD, 1);
}

/**
 * For the words of a service, which may quote a request with the pictures in it, or only with their letters. A terminal
 * would obey what controls it: of that only line breaks and tabs stay.
 */
export function withoutQuotedMedia(text: string): string {
  return withoutMedia(text)
    .replace(/(?![\n\t])\p{Cc}/gu, '')
    .replace(/[\w+/=\\-]{100,}/g, LEFT_OUT);
}

/**
 * For the living conversation with the model: small ones, such as the icons of a page, stay, since an agent may have
 * to write the page again.
 */
export function withoutLargeMedia(text: string): string {
  return cutMedia(text, BASE64_HEAD, 1_000);
}

function cutMedia(text: string, heads: RegExp, smallest: number): string {
  let kept = '';
  let from = 0;
  // One expression for the whole would run out of stack at a few megabytes.
  for (const { index, 0: head } of text.matchAll(heads)) {
    if (index < from) continue;
    const start = index + head.length;
    const ends = /;base64,$/i.test(head) ? BASE64_END : ESCAPED_END;
    ends.lastIndex = start;
    const end = ends.exec(text)?.index ?? text.length;
    if (end - start < smallest) continue;
    kept += text.slice(from, start) + LEFT_OUT;
    from = end;
  }
  return kept + text.slice(from);
}

/** What is to be shown of a member. */
type Show = (name: string, member: unknown) => unknown;

/**
 * The value as JSON text without pictures and sound: no `imageB64`, no data of image or audio items in a `content`
 * list, no data URLs of media. Everything that the memory or a span keeps goes through here. `show` may change what is
 * left of each member.
 */
export function jsonWithoutMedia(value: unknown, show: Show = (_, member) => member): string {
  return toJson(value, withoutMedia, show);
}

/** The same for the living conversation with the model, where small pictures within texts stay. */
export function jsonWithoutLargeMedia(value: unknown): string {
  return toJson(value, withoutLargeMedia, (_, member) => member);
}

function toJson(value: unknown, cut: (text: string) => string, show: Show): string {
  try {
    return JSON.stringify(value, (key, member) => show(key, leaveOutMedia(key, member, cut))) ?? 'null';
  } catch {
    return JSON.stringify(show('', cut(String(value))));
  }
}

function leaveOutMedia(key: string, value: unknown, cut: (text: string) => string): unknown {
  if (key === 'imageB64') return undefined;
  if (key === 'content' && Array.isArray(value)) return value.map(withoutData);
  if (typeof value === 'string') return /^data:(image|audio|video)\//.test(value) ? LEFT_OUT : cut(value);
  return typeof value === 'bigint' ? String(value) : value;
}

function withoutData(item: unknown): unknown {
  if (typeof item !== 'object' || item === null) return item;
  const { type, data, resource } = item as { type?: unknown; data?: unknown; resource?: { blob?: unknown } };
  if ((type === 'image' || type === 'audio') && typeof data === 'string') return { ...item, data: undefined };
  if (type === 'resource' && typeof resource?.blob === 'string') {
    return { ...item, resource: { ...resource, blob: undefined } };
  }
  return item;
}
