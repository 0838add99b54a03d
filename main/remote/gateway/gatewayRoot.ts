import { trimTrailingSlashes } from '../trimTrailingSlashes';

const GATEWAY_ENDPOINT_SUFFIXES = [
  '/audio/speech',
  '/audio/transcriptions',
  '/chat/completions',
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
  const trimmed = trimTrailingSlashes(url);
  const suffix = GATEWAY_ENDPOINT_SUFFIXES.find((ending) => trimmed.endsWith(ending)) ?? '';
  const base = trimTrailingSlashes(trimmed.slice(0, trimmed.length - suffix.length));
  return trimTrailingSlashes(base.replace(/\/v1$/, ''));
}
