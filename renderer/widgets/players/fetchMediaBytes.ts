import { toPageUrl } from '../../../common/assets';

/** The bytes of a media file at a stored or web address. */
export async function fetchMediaBytes(url: string): Promise<ArrayBuffer> {
  const answer = await fetch(toPageUrl(url)).catch(() => undefined);
  if (answer?.ok) return answer.arrayBuffer();
  if (!/^https?:\/\//.test(url)) throw new Error(`Failed to fetch media: ${url}`);
  // Other sites may not let a page read their files; the main process may.
  const fetched = await appBridge.canvasShare.fetchArrayBuffer(url);
  if (!fetched.success) throw new Error(fetched.error || 'Failed to fetch media');
  // The bytes may lie in a larger buffer.
  return new Uint8Array(fetched.data).buffer;
}
