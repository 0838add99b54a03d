import type { UpdateInfo } from '../../common/updates';
import { hasHostedService } from '../hasHostedService';

/** What the update service knows of: null before the first release and without such a service, nothing when it does not answer. */
export async function findNewestVersion(): Promise<UpdateInfo | null | undefined> {
  if (!hasHostedService()) return null;
  const answer = await appBridge.updater.versionCheck().catch(() => undefined);
  return answer?.success ? (answer.data ?? null) : undefined;
}
