/** The public domain of the object storage that serves shared media. */
const OBJECT_STORAGE_DOMAIN = 'aliyuncs.com';
/** A still frame at the first second, 480 px wide. */
export const VIDEO_SNAPSHOT_PROCESS = 'video/snapshot,t_1000,f_jpg,w_480,m_fast';

export function isHttpUrl(text: string | null | undefined): text is string {
  const url = parse(text);
  return url?.protocol === 'http:' || url?.protocol === 'https:';
}

export function isGifUrl(address: string | null | undefined): boolean {
  if (!address) return false;
  const url = parse(address);
  return url ? url.pathname.toLowerCase().endsWith('.gif') : address.toLowerCase().includes('.gif');
}

/**
 * The address under which object storage makes a still of one of its videos. None for other videos, nor for a
 * signed address, whose signature would no longer fit.
 */
export function objectStorageSnapshotUrl(
  address: string | null | undefined,
  process: string = VIDEO_SNAPSHOT_PROCESS,
): string | undefined {
  const url = parse(address);
  if (!url || !isHttpUrl(address)) return undefined;
  const isStored =
    url.hostname === OBJECT_STORAGE_DOMAIN || url.hostname.endsWith(`.${OBJECT_STORAGE_DOMAIN}`);
  const isSigned = url.searchParams.has('Signature') || url.searchParams.has('OSSAccessKeyId');
  if (!isStored || isSigned || !/\.(mp4|webm|mov)$/i.test(url.pathname)) return undefined;
  url.searchParams.set('x-oss-process', process);
  return url.href;
}

function parse(address: string | null | undefined): URL | undefined {
  return address && URL.canParse(address) ? new URL(address) : undefined;
}
