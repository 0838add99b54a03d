const ENDPOINT_SUFFIXES = [
  '/audio/speech',
  '/audio/transcriptions',
  '/images/edits',
  '/images/generations',
  '/models',
  '/video/generations',
  '/videos/generations',
];

/**
 * The gateway's address without "/v1" and without the path of a pasted endpoint; empty stays empty.
 * Every request goes to this root + "/v1" + path.
 */
export function gatewayRoot(url: string): string {
  const trimmed = url.trim().replace(/\/+$/, '');
  const suffix = ENDPOINT_SUFFIXES.find((ending) => trimmed.endsWith(ending)) ?? '';
  return trimmed
    .slice(0, trimmed.length - suffix.length)
    .replace(/\/+$/, '')
    .replace(/\/v1$/, '')
    .replace(/\/+$/, '');
}
