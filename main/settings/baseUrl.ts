import { gatewayRoot, trimTrailingSlashes } from '../remote';
import { serviceConfig } from '../service-config';

/** The gateway that a fresh settings file names; empty when none is set up. */
export function getDefaultNewApiBaseUrl(): string {
  return trimTrailingSlashes(process.env.NEW_API_BASE_URL ?? '') || builtInGatewayUrl();
}

/** The gateway that accounts use; empty when none is set up. */
export function builtInGatewayUrl(): string {
  return trimTrailingSlashes(serviceConfig().gatewayBaseUrl);
}

/** Ends in "/v1", once, also for the pasted address of an endpoint. Fails when nothing is configured. */
export function normalizeNewApiBaseUrl(url: string): string {
  const root = gatewayRoot(url);
  if (!root) throw new Error('New API base URL is not configured');
  return `${root}/v1`;
}
