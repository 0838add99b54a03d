/*
 * Tests the version comparison, the lookup of the newest release and the whole way of an update
 * from check to restart. Hosted tables are played by doubles that are refilled before each test,
 * and the updater by a class whose methods are mocks. The update test sends its requests as a
 * window would, and its steps build on each other: the service remembers the feed and the finished
 * download, so their order matters.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { computeUpdatePolicy } from '../../common/updates';
import type { DownloadProgress, Release } from '../../platform/desktop';
import { ask } from '../../tests/askAsWindow';
import { type Doubles, startDoubles } from '../../tests/doubles';
import { registerUpdaterHandlers, registerVersionCheckHandler } from '.';
import { checkVersion } from './checkVersion';
import { type ReleaseSource, UpdaterService } from './UpdaterService';

let doubles: Doubles;
const release: Release = {
  version: '1.5.0',
  releaseDate: '2026-01-01',
  releaseNotes: [{ note: 'a' }, { note: 'b' }],
};
const feed = 'https://updates.example/1.5.0/';

class PlayedUpdater implements ReleaseSource {
  /**
   * isAvailable reads this field at every call, so a test can switch it in the middle of a run.
   */
  isPackaged = true;
  isAvailable = () => this.isPackaged;
  check = vi.fn(async (): Promise<Release | undefined> => release);
  install = vi.fn(async () => {});
  download = vi.fn(async (onProgress?: (progress: DownloadProgress) => void) => {
    onProgress?.({ percent: 50, transferred: 1, total: 2 });
  });
}

beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  vi.spyOn(console, 'error').mockReturnValue();
});
beforeEach(() => {
  // Only the first row can win: the second is older, the third lies in the future and the fourth
  // belongs to another channel. Its 2.0.0 would be chosen if the channel were ignored.
  const row = { id: 1, version: '1.5.0', release_channel: 'stable', publish_at: '2026-01-01T00:00:00Z' };
  doubles.hosted
    .table('app_versions')
    .set([
      row,
      { ...row, id: 2, version: '1.4.9', publish_at: '2025-01-01T00:00:00Z' },
      { ...row, id: 3, version: '3.0.0', publish_at: '2999-01-01T00:00:00Z' },
      { ...row, id: 4, version: '2.0.0', release_channel: 'beta' },
    ]);
  // The query and fragment are there to show that the feed address loses them.
  const download = `${feed}setup.exe?token=1#top`;
  doubles.hosted.table('app_version_platforms').set([
    { version_id: 1, platform: 'win', arch: 'x64', download_url: download },
    { version_id: 1, platform: 'linux', arch: process.arch, download_url: download },
  ]);
});
afterAll(() => doubles.stop());

// The less obvious rows: below the oldest supported version the policy is "force" even for a
// patch, and the difference is measured to that version, 1.4.2 to 1.4.3, not to 2.0.0. Parts
// compare as numbers, so 1.10.0 is newer than 1.9.0, and an unreadable oldest version such as
// "soon" is ignored.
test.each([
  ['1.4.2', '1.4.3', null, 'patch', 'silent'],
  ['1.4.2', 'v1.5.0', null, 'minor', 'recommend'],
  ['1.4.2', '2.0.0', null, 'major', 'force'],
  ['1.4.2', '1.4.2', null, 'none', 'none'],
  ['1.4.2', '1.3.9', null, 'none', 'none'],
  ['1.4.2', '2.0.0', '1.4.3', 'patch', 'force'],
  ['1.4.2-beta', '2.0.0', '2.0.0', 'none', 'none'],
  ['1.9.0', '1.10.0', 'soon', 'minor', 'recommend'],
])('running %s with newest %s and oldest supported %s: %s, %s', (current, latest, oldest, diff, policy) => {
  const needsUpdate = policy !== 'none';
  expect(computeUpdatePolicy(current, latest, oldest)).toEqual({ diff, policy, needsUpdate });
});

test('the newest published release of the channel counts, with the package of this machine', async () => {
  expect(await checkVersion('1.4.2', { platform: 'win32', arch: 'x64' })).toEqual({
    currentVersion: '1.4.2',
    latestVersion: '1.5.0',
    policy: 'recommend',
    releaseNotes: '',
    downloadUrl: `${feed}setup.exe?token=1#top`,
    feedUrl: feed,
    cooldownHours: 24,
  });
  Object.assign(doubles.hosted.table('app_versions').rows[0]!, { update_policy: 'force' });
  // There is no package row for a Mac and the release has no address of its own, so both addresses
  // are empty. The policy now comes from the row instead of the computed "recommend".
  expect(await checkVersion('1.4.2', { platform: 'darwin', arch: 'arm64' })).toMatchObject({
    policy: 'force',
    downloadUrl: '',
    feedUrl: '',
  });
  // The row still says "force", yet a program that is up to date gets "none".
  expect(await checkVersion('1.5.0')).toMatchObject({ policy: 'none' });
  doubles.hosted.table('app_versions').set([]);
  expect(await checkVersion('1.4.2')).toBeNull();
  // Else the window would say that the program is up to date.
  doubles.hosted.fail({ path: '/rest/v1/app_versions' }, { status: 500 });
  await expect(checkVersion('1.4.2')).rejects.toThrow('Failed to fetch latest version');
});

test('an update comes only from the feed of the last check, and starts the program again when asked to', async () => {
  const source = new PlayedUpdater();
  const restart = vi.fn();
  const service = new UpdaterService(source, { version: '1.4.2', restart });
  registerUpdaterHandlers(service);
  registerVersionCheckHandler(service);
  const heard: string[] = [];
  for (const event of ['update-available', 'progress', 'update-downloaded', 'install-ready'] as const) {
    service.on(event, () => heard.push(event));
  }

  // Even the right feed is refused here, because no version check has named it yet.
  expect(await ask('updater:download', { feedUrl: feed })).toMatchObject({
    error: 'Update feed URL is not allowed',
  });
  expect(await ask('updater:install')).toMatchObject({ error: 'No update has been downloaded' });
  expect(await ask('updater:version-check')).toMatchObject({ data: { feedUrl: feed } });
  expect(await ask('updater:download')).toMatchObject({ error: 'Update feed URL is not configured' });
  const foreign = { feedUrl: 'https://evil.example/' };
  expect(await ask('updater:download', foreign)).toMatchObject({ error: 'Update feed URL is not allowed' });
  // The refused downloads must stop before the source is asked at all.
  expect(source.check).not.toHaveBeenCalled();

  // The feed offers nothing once, which is a successful answer with null and not an error.
  source.check.mockResolvedValueOnce(undefined);
  expect(await ask('updater:check')).toEqual({ success: true, data: null });
  expect(await ask('updater:check')).toMatchObject({ data: { version: '1.5.0', releaseNotes: 'a\n\nb' } });

  // A failed download must not block the next one: the service forgets the running attempt when it
  // ends, and the requests below start afresh.
  source.download.mockRejectedValueOnce(new Error('checksum differs'));
  expect(await ask('updater:download', { feedUrl: feed })).toMatchObject({ error: 'checksum differs' });
  // The checks and the failed download have already added events, so the list is emptied to hold
  // just the next run.
  heard.length = 0;
  // Two requests at the same time share one download, and both are answered when it is done.
  const both = [ask('updater:download', { feedUrl: feed }), ask('updater:download', { feedUrl: feed })];
  expect(await Promise.all(both)).toMatchObject([{ success: true }, { success: true }]);
  await ask('updater:download', { feedUrl: feed });
  // One failed call and one shared call make two. The request just above adds none, since the
  // package is already installable.
  expect(source.download).toHaveBeenCalledTimes(2);
  expect(heard).toEqual(['update-available', 'progress', 'update-downloaded', 'install-ready']);

  expect(await ask('updater:install')).toEqual({ success: true, data: { restarted: true } });
  expect(restart).toHaveBeenCalledOnce();

  source.isPackaged = false;
  expect(await ask('updater:check')).toMatchObject({
    error: 'Auto-updates are only available in packaged builds',
  });
});
