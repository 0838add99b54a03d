import { isIP } from 'node:net';
import { hostOf, isAtHome } from './isAtHome';
import { isHomeName, publicOnes } from './publicAddress';

/** Hosts whose last connection led outside. */
const reachedOutside = new Set<string>();

/**
 * Whether a gateway may name addresses in the user's own network, and redirect there: only one that is at home itself may.
 */
export async function mayLeadInside(gateway: string | URL): Promise<boolean> {
  return !reachedOutside.has(hostOf(new URL(gateway))) && isAtHome(gateway);
}

/**
 * Notes where a connection has led. Whoever owns a name can have it answer otherwise when it is asked again, and so pass for
 * a host at home.
 */
export function noteConnection(host: string, address: string | undefined): void {
  if (!address || isIP(host) || isHomeName(host)) return;
  if (publicOnes([{ address, family: isIP(address) }]).length > 0) reachedOutside.add(host);
  else reachedOutside.delete(host);
}
