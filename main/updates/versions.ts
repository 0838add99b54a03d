import type { UpdatePolicy } from '../../common/updates';

type Version = [major: number, minor: number, patch: number];

/** Three whole numbers, perhaps after a "v". Anything else, a pre-release too, is no version here. */
export function parseVersion(text: string | null | undefined): Version | undefined {
  const numbers = /^v?(\d+)\.(\d+)\.(\d+)$/.exec(text ?? '');
  return numbers ? [Number(numbers[1]), Number(numbers[2]), Number(numbers[3])] : undefined;
}

/** Negative when `a` is the lower one. */
export function compareVersions(a: Version, b: Version): number {
  return a[0] - b[0] || a[1] - b[1] || a[2] - b[2];
}

/** How urgent the newest version is: by what differs from the running one, and by the oldest one still supported. */
export function computeUpdatePolicy(
  current: string,
  latest: string,
  minSupported?: string | null,
): UpdatePolicy {
  const [running, newest, oldest] = [current, latest, minSupported].map(parseVersion);
  if (!running || !newest) return 'none';
  if (oldest && compareVersions(running, oldest) < 0) return 'force';
  if (compareVersions(newest, running) <= 0) return 'none';
  if (newest[0] > running[0]) return 'force';
  return newest[1] > running[1] ? 'recommend' : 'silent';
}
