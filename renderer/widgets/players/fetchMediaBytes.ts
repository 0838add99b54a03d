import { toPageUrl } from '../../../common/assets';

/** The bytes of a media file at a stored or web address. */
export async function fetchMediaBytes(url: string): Promise<ArrayBuffer> {
  const answer = await fetch(toPageUrl(url)).catch(() => undefined);
  if (!answer?.ok) throw new Error(`Failed to fetch media: ${url}`);
  return answer.arrayBuffer();
}
