import { serviceConfig } from '../remote';

export function trimTrailingSlashes(text: string): string {
  return text.trim().replace(/\/+$/, '');
}

/** The gateway that a fresh settings file names; empty when none is set up. */
export function getDefaultNewApiBaseUrl(): string {
  return (
    trimTrailingSlashes(process.env.NEW_API_BASE_URL ?? '') ||
    trimTrailingSlashes(serviceConfig().gatewayBaseUrl)
  );
}

/** Ends in "/v1", once. Fails when nothing is configured. */
export function normalizeNewApiBaseUrl(url: string): string {
  const trimmed = trimTrailingSlashes(url);
  if (!trimmed) throw new Error('New API base URL is not configured');
  return trimmed.endsWith('/v1') ? trimmed : `${trimmed}/v1`;
}
