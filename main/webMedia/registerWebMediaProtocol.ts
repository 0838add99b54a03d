/*
 * Serves the web media scheme: it turns the scheme's URL back into a web address, has
 * fetchWebMedium get it with a few chosen request headers, and streams the body on with a few
 * chosen response headers. Only successful answers of a media type get through; refusals and
 * failures become status codes.
 */
import { messageOf } from '../../common/errors';
import { toWebAddress, WEB_MEDIA_SCHEME } from '../../common/webMedia';
import { type SchemeAnswer, type SchemeRequest, schemes } from '../../platform/desktop';
import { AddressRefused } from '../../platform/network';
import { fetchWebMedium } from './fetchWebMedium';

/** What a player asks for, and the other side answers with, so that it can seek. */
const ASKED = ['range', 'if-range', 'if-none-match', 'if-modified-since'];
const ANSWERED = [
  'content-type',
  'content-length',
  'content-range',
  'accept-ranges',
  'cache-control',
  'etag',
  'last-modified',
];
/** Many servers call every file a stream of bytes. */
const MEDIA_TYPE = /^(image|video|audio)\/|^(application|binary)\/(octet-stream|ogg|mp4)\b/i;

/** `webmedia://`: what texts and canvases show from the web. */
export function registerWebMediaProtocol(): void {
  schemes.handle(WEB_MEDIA_SCHEME, answerWebMedium);
}

async function answerWebMedium({ url, method, headers, signal }: SchemeRequest): Promise<SchemeAnswer> {
  const address = toWebAddress(url);
  if (!address) return { status: 400, body: 'Invalid URL' };
  // Whatever else the page sends, such as a cookie, stays behind here.
  const asked = ASKED.flatMap((name) => (headers[name] ? [[name, headers[name]] as const] : []));
  try {
    const response = await fetchWebMedium(address, {
      method,
      signal,
      // A length counts the bytes that arrive.
      headers: { ...Object.fromEntries(asked), 'accept-encoding': 'identity' },
    });
    const type = response.headers.get('content-type') ?? 'application/octet-stream';
    if (!response.ok || !MEDIA_TYPE.test(type)) {
      await response.body?.cancel();
      // 304 and 416 answer the player's own conditional and range headers, so it gets them as they
      // are. Another failure, say 404, becomes 502.
      return response.ok
        ? { status: 415, body: `This is no medium: ${type}` }
        : { status: response.status === 304 || response.status === 416 ? response.status : 502 };
    }
    // A server may pack the body although "identity" was asked for. Its length then counts the
    // packed bytes, so it is left out.
    const isPacked = response.headers.has('content-encoding');
    const answered = ANSWERED.flatMap((name) => {
      const value = response.headers.get(name);
      return value === null || (isPacked && name === 'content-length') ? [] : [[name, value] as const];
    });
    return {
      status: response.status,
      headers: { ...Object.fromEntries(answered), 'x-content-type-options': 'nosniff' },
      ...(response.body && { body: response.body }),
    };
  } catch (error) {
    // 403 tells a refused address, at whichever hop, from a fetch that failed, as by too many
    // redirects.
    return { status: error instanceof AddressRefused ? 403 : 502, body: messageOf(error) };
  }
}
