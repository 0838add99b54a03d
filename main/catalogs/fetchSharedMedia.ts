import { request } from '../remote';
import { SHARED_MEDIUM_MAX_BYTES } from './submitCanvasShare';

/**
 * A medium from the web, for players that must read its samples: the page itself may only show it. Addresses come with
 * canvases of others, so they may not lead into the user's own network.
 */
export async function fetchSharedMedia(address: string): Promise<Uint8Array> {
  if (!/^https?:\/\//i.test(address)) throw new Error('Only HTTP(S) URLs are supported');
  const response = await request(address, { maxBytes: SHARED_MEDIUM_MAX_BYTES, publicOnly: true });
  const size = Number(response.headers.get('content-length'));
  if (response.ok && size <= SHARED_MEDIUM_MAX_BYTES) return new Uint8Array(await response.arrayBuffer());
  await response.body?.cancel();
  throw new Error(
    response.ok ? `Media too large (${size} bytes)` : `Failed to fetch media (${response.status})`,
  );
}
