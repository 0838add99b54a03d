import type { UpdateInfo } from '../../common/updates';

/** What the update service knows of: null before the first release, nothing when it does not answer. */
export async function findNewestVersion(): Promise<UpdateInfo | null | undefined> {
  const answer = await appBridge.updater.versionCheck().catch(() => undefined);
  return answer?.success ? (answer.data ?? null) : undefined;
}
