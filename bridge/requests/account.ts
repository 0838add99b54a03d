import type { AccountUser } from '../../common/account';
import type { ReleaseInfo, UpdateInfo } from '../../common/updates';
import type { IpcResult } from '../envelope';

export interface AccountRequests {
  'account:supabaseLogin': {
    ask: { email: string; password: string };
    answer: IpcResult<{ user: AccountUser }>;
  };
  'account:supabaseLogout': { ask: undefined; answer: IpcResult<{ message: string }> };
  'account:supabaseGetSession': {
    ask: undefined;
    answer: IpcResult<{ loggedIn: boolean; user: AccountUser | null }>;
  };
  'account:openExternal': { ask: { url: string }; answer: IpcResult<{ message: string }> };
  'account:changePassword': {
    ask: { oldPassword: string; newPassword: string };
    answer: IpcResult<{ message: string }>;
  };

  'updater:check': { ask: unknown; answer: IpcResult<ReleaseInfo | null> };
  /** Answered once the package can be installed. */
  'updater:download': { ask: { feedUrl?: string }; answer: IpcResult<{ started: true }> };
  'updater:install': { ask: unknown; answer: IpcResult<{ restarted: true }> };
  /** Null when no version has been published. */
  'updater:version-check': { ask: unknown; answer: IpcResult<UpdateInfo | null> };
}
