import { gatewayUrl, trimTrailingSlashes } from '../remote';
import { serviceConfig } from '../service-config';

/** The gateway that a fresh settings file names; empty when none is set up. */
export function getDefaultNewApiBaseUrl(): string {
  return trimTrailingSlashes(process.env.NEW_API_BASE_URL ?? '') || builtInGatewayUrl();
}

/** The gateway that accounts use; empty when none is set up. */
export function builtInGatewayUrl(): string {
  return trimTrailingSlashes(serviceConfig().gatewayBaseUrl);
}

/** Ends in its version, "/v1" as a rule, also for the pasted address of an endpoint. Fails when nothing is configured. */
export function normalizeNewApiBaseUrl(url: string): string {
  const address = gatewayUrl(url, '/v1');
  if (!address) throw new Error('New API base URL is not configured');
  return address;
}
