import { lookup } from 'node:dns/promises';
import { isIP } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { isHomeName, isPrivateAddress, publicOnes } from './publicAddress';

/** How long others wait for a name. One without an answer counts as outside. */
const PATIENCE_MS = 1000;
const KEPT_MS = 60_000;
/** The network may be back soon. */
const SILENCE_KEPT_MS = 5000;

interface Finding {
  isHome: Promise<boolean>;
  /** Whoever asks meanwhile need not wait as long again. */
  late: Promise<boolean>;
  until: number;
}

const found = new Map<string, Finding>();

/**
 * Whether an address lies on this machine or in the network of the home or the office: as a number, by a name that only
 * such a network has, or by what the name resolves to.
 */
export async function isAtHome(address: string | URL): Promise<boolean> {
  const host = hostOf(new URL(address));
  if (isIP(host)) return isPrivateAddress(host);
  if (isHomeName(host)) return true;
  const { isHome, late } = find(host);
  return Promise.race([isHome, late]);
}

/** Without the brackets around a number. */
export function hostOf({ hostname }: URL): string {
  return hostname.replace(/^\[|\]$/g, '');
}

function find(host: string): Finding {
  const now = Date.now();
  for (const [name, { until }] of found) if (until < now) found.delete(name);
  const known = found.get(host);
  if (known) return known;
  const finding: Finding = {
    isHome: lookup(host, { all: true }).then(
      (addresses) => {
        finding.until = Date.now() + KEPT_MS;
        return publicOnes(addresses).length === 0;
      },
      () => {
        finding.until = Date.now() + SILENCE_KEPT_MS;
        return false;
      },
    ),
    late: sleep(PATIENCE_MS, false, { ref: false }),
    until: Number.POSITIVE_INFINITY,
  };
  found.set(host, finding);
  return finding;
}
