import type { ReleaseInfo, UpdateInfo } from '../../common/updates';
import type { IpcResult } from '../envelope';

export interface UpdaterRequests {
  'updater:check': { ask: unknown; answer: IpcResult<ReleaseInfo | null> };
  /** Answered once the package can be installed. */
  'updater:download': { ask: { feedUrl?: string }; answer: IpcResult<{ started: true }> };
  'updater:install': { ask: unknown; answer: IpcResult<{ restarted: true }> };
  /** Null when no version has been published. */
  'updater:version-check': { ask: unknown; answer: IpcResult<UpdateInfo | null> };
}
