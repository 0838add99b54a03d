import { request } from '../../remote';

// The share buttons of the apps copy a sentence with a short link in it: "3.21 看看这个！ https://v.douyin.com/abc/ 复制此链接".

const LINK = /(?:https?:\/\/|(?:[a-z\d-]+\.)+[a-z]{2,}\/)[\w\-.~:/?#[\]@!$&'()*+,;=%]+/;
const PIECE = new RegExp(`${LINK.source}|[\\w-]+`, 'gi');
const SHORT = /^https?:\/\/(?:xhslink\.com|v\.douyin\.com|b23\.tv|bili2233\.cn)\//i;
const FOLLOW_MS = 10_000;

/** The links and the Latin words of a text, in their order. */
export function splitShareText(text = ''): string[] {
  return (text.match(PIECE) ?? []).map((piece) =>
    isLink(piece) ? withScheme(piece.replace(/[.,;:!?)'\]]+$/, '')) : piece,
  );
}

export function isLink(piece: string): boolean {
  return new RegExp(`^${LINK.source}$`, 'i').test(piece);
}

/** Short links, as they were pasted, by the addresses to which they lead. */
export type FollowedLinks = Map<string, string>;

/** The short link that led to an address which `isWanted` accepts. */
export function pastedLink(
  followed: FollowedLinks,
  isWanted: (address: string) => boolean,
): string | undefined {
  return [...followed].find(([address]) => isWanted(address))?.[1];
}

/**
 * The same text with its short links put in full. Many lead by way of other pages; `isPost` knows the one that counts.
 * One that cannot be followed stays: the browser may still know it.
 */
export async function expandShareText(
  text: string | undefined,
  isPost: (address: string) => boolean,
  signal?: AbortSignal,
  followed: FollowedLinks = new Map(),
): Promise<string> {
  const pieces = splitShareText(text);
  if (!pieces.some((piece) => SHORT.test(piece))) return text ?? '';
  const expanded: string[] = [];
  for (const piece of pieces) {
    const address = SHORT.test(piece) ? await followShortLink(piece, isPost, signal) : piece;
    if (address !== piece) followed.set(address, piece);
    expanded.push(address);
  }
  return expanded.join(' ');
}

/** The id that one of the texts is, or that stands in its address: users paste either where the other is asked for. */
export function idIn(path: RegExp, ...texts: (string | undefined)[]): string {
  for (const text of texts) {
    const id = text?.trim() ?? '';
    const found = path.exec(id)?.[1] ?? (/[\s/]/.test(id) ? '' : id);
    if (found) return found;
  }
  return '';
}

async function followShortLink(
  link: string,
  isPost: (address: string) => boolean,
  signal?: AbortSignal,
): Promise<string> {
  let found: string | undefined;
  const checkHop = ({ href }: URL) => {
    if (!isPost(href)) return;
    found = href;
    throw new Error('This is as far as it has to be followed');
  };
  try {
    const response = await request(link, { publicOnly: true, checkHop, headersWithin: FOLLOW_MS, signal });
    await response.body?.cancel();
  } catch (error) {
    if (signal?.aborted) throw error;
  }
  return found ?? link;
}

function withScheme(link: string): string {
  return /^https?:/i.test(link) ? link : `https://${link}`;
}
