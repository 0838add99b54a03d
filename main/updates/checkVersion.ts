/*
 * Finds the newest stable release in the hosted tables and tells how urgently the running version
 * should move to it. The release is read first, because its id is needed to look up the package
 * for this platform and processor. The result joins both rows with the computed policy and derives
 * the update feed from the package address. A failed read of the release throws, while a failed
 * read of the package falls back to the release's own address.
 */
import { computeUpdatePolicy, type UpdateInfo, type UpdatePolicy } from '../../common/updates';
import { getAnonSupabaseClient } from '../account';

interface ReleaseRow {
  id: string | number;
  version: string;
  min_supported_version: string | null;
  update_policy: UpdatePolicy | null;
  release_notes: string | null;
  download_url: string | null;
  cooldown_hours: number | null;
}

const PLATFORMS: Partial<Record<NodeJS.Platform, string>> = { darwin: 'mac', win32: 'win', linux: 'linux' };

/** Compares the running version with the newest stable release. Null when none is published; fails when nobody answers. */
export async function checkVersion(
  currentVersion: string,
  machine: { platform: NodeJS.Platform; arch: string } = process,
): Promise<UpdateInfo | null> {
  const release = await readNewestRelease();
  if (!release) return null;
  const downloadUrl = (await readPlatformUrl(release.id, machine)) || release.download_url || '';
  const { needsUpdate, policy } = computeUpdatePolicy(
    currentVersion,
    release.version,
    release.min_supported_version,
  );
  return {
    currentVersion,
    latestVersion: release.version,
    policy: needsUpdate ? release.update_policy || policy : 'none',
    releaseNotes: release.release_notes ?? '',
    downloadUrl,
    ...(release.download_url && { portableDownloadUrl: release.download_url }),
    feedUrl: downloadUrl && folderOf(downloadUrl),
    cooldownHours: release.cooldown_hours ?? 24,
  };
}

async function readNewestRelease(): Promise<ReleaseRow | undefined> {
  const { data, error } = await getAnonSupabaseClient().read<ReleaseRow>('app_versions', {
    select:
      'id, version, release_channel, publish_at, min_supported_version, update_policy, release_notes, download_url, cooldown_hours',
    where: [
      ['release_channel', 'eq', 'stable'],
      ['publish_at', 'lte', new Date().toISOString()],
    ],
    order: ['publish_at.desc'],
    limit: 1,
  });
  if (error) {
    console.warn('[SupabaseVersion] Failed to fetch latest version:', error.message);
    // Thrown rather than returned as undefined, which would read as "nothing published".
    throw new Error(`Failed to fetch latest version: ${error.message}`);
  }
  return data?.[0];
}

async function readPlatformUrl(
  versionId: string | number,
  { platform, arch }: { platform: NodeJS.Platform; arch: string },
): Promise<string | undefined> {
  const { data, error } = await getAnonSupabaseClient().read<{ download_url: string }>(
    'app_version_platforms',
    {
      select: 'version_id, platform, arch, download_url, checksum, file_size',
      where: [
        ['version_id', 'eq', versionId],
        ['platform', 'eq', PLATFORMS[platform] ?? 'mac'],
        ['arch', 'eq', arch],
      ],
      limit: 1,
    },
  );
  if (error) console.warn('[SupabaseVersion] Failed to fetch platform URL:', error.message);
  return data?.[0]?.download_url;
}

/** The feed lies beside the package. */
function folderOf(address: string): string {
  // Resolving "." drops the file name, query and fragment: /1.5.0/setup.exe?token=1#top becomes
  // /1.5.0/.
  return new URL('.', address).href;
}
