import { mediaPageUrl } from '../mediaAddress';

/** The bytes of a media file at a stored or web address. */
export async function fetchMediaBytes(url: string): Promise<ArrayBuffer> {
  const answer = await fetch(mediaPageUrl(url)).catch(() => undefined);
  if (answer?.ok) return answer.arrayBuffer();
  throw new Error(`Failed to fetch media: ${url}`);
}
