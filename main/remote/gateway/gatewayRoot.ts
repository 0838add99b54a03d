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
 * The gateway's address without "/v1" and without the path of a pasted endpoint; empty stays empty. Orders and keys are
 * stored under it; `gatewayUrl` says where requests go.
 */
export function gatewayRoot(url: string): string {
  const trimmed = trimTrailingSlashes(url);
  const suffix = GATEWAY_ENDPOINT_SUFFIXES.find((ending) => trimmed.endsWith(ending)) ?? '';
  const base = trimTrailingSlashes(trimmed.slice(0, trimmed.length - suffix.length));
  return trimTrailingSlashes(base.replace(/\/v1$/, ''));
}

/** Not the name of a host. */
const NAMES_VERSION = /[^/]\/v\d+(?:(?:alpha|beta)\d*)?(?:\/openai)?$/i;

/**
 * Where a gateway has a path such as "/v1/models". Some services print an address that ends in another version, "/v4" or
 * "/v1beta/openai": there it takes the place of "/v1". Other paths begin at the root. Empty where the address is.
 */
export function gatewayUrl(address: string, path: string): string {
  const root = gatewayRoot(address);
  return root && root + (NAMES_VERSION.test(root) ? path.replace(/^\/v1(?=\/|$)/, '') : path);
}
