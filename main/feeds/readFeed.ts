/*
 * Downloads a feed directly from its address, within limits of time and size, and turns it into a
 * preview.
 */
import { decodeMarkup } from '../../common/encoding';
import type { FeedPreview } from '../../common/feeds';
import { request } from '../remote';
import { LARGEST_ANSWER, readResponseErrorText } from './minifluxRequest';
import { parseFeedPreview } from './parseFeedPreview';

const FEED_TIMEOUT_MS = 15_000;

/** Reads a feed at its own address: its latest `limit` entries. */
export async function readFeed(address: string, limit = 20): Promise<FeedPreview> {
  const response = await request(address, { within: FEED_TIMEOUT_MS, maxBytes: LARGEST_ANSWER });
  if (!response.ok) throw new Error(readResponseErrorText(await response.text(), response.status));
  // Kept as bytes, since decoding needs the content type too and text() would already have settled
  // on UTF-8.
  const bytes = new Uint8Array(await response.arrayBuffer());
  return parseFeedPreview(decodeMarkup(bytes, response.headers.get('content-type') ?? ''), limit);
}
