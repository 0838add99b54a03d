import type { UpdatePolicyResult } from './UpdateInfo';

type Version = [major: number, minor: number, patch: number];

const POLICIES = { major: 'force', minor: 'recommend', patch: 'silent' } as const;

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
): UpdatePolicyResult {
  const [running, newest, oldest] = [current, latest, minSupported].map(parseVersion);
  if (running && newest) {
    if (oldest && compareVersions(running, oldest) < 0) {
      return { diff: diffOf(running, oldest), policy: 'force', needsUpdate: true };
    }
    if (compareVersions(running, newest) < 0) {
      const diff = diffOf(running, newest);
      return { diff, policy: POLICIES[diff], needsUpdate: true };
    }
  }
  return { diff: 'none', policy: 'none', needsUpdate: false };
}

/** The first number in which a higher version differs. */
function diffOf(running: Version, higher: Version): keyof typeof POLICIES {
  if (higher[0] > running[0]) return 'major';
  return higher[1] > running[1] ? 'minor' : 'patch';
}
