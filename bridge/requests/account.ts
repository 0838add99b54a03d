/*
 * Types the account requests by channel: `ask` is the payload, `answer` an `IpcResult` whose
 * `success` must be tested before `data` is read.
 */
import type { AccountUser } from '../../common/account';
import type { IpcResult } from '../envelope';

export interface AccountRequests {
  'account:supabaseLogin': {
    ask: { email: string; password: string };
    answer: IpcResult<{ user: AccountUser }>;
  };
  'account:supabaseLogout': { ask: undefined; answer: IpcResult<{ message: string }> };
  'account:supabaseGetSession': {
    /**
     * With `undefined` here the type `Ask` makes the payload optional.
     */
    ask: undefined;
    answer: IpcResult<{ loggedIn: boolean; user: AccountUser | null }>;
  };
  'account:openExternal': { ask: { url: string }; answer: IpcResult<{ message: string }> };
  'account:changePassword': {
    ask: { oldPassword: string; newPassword: string };
    answer: IpcResult<{ message: string }>;
  };
}
