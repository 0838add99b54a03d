/*
 * Lets the windows sign in and out, ask for the session, change the password and open an address
 * outside the app. The handlers turn what the services return into the ok or fail form of the
 * bridge, and signing in or out also tells the monitoring which user it has.
 */
import { IPC_CHANNELS, ipcFail, ipcOk } from '../../bridge';
import { system } from '../../platform/desktop';
import { answer, registerIpcHandler, translateMain } from '../requests';
import { hasHostedService } from '../service-config';
import { setMonitoringUser } from '../shell';
import { supabaseAuthService } from './SupabaseAuthService';

export function registerSupabaseHandlers(): void {
  const { account } = IPC_CHANNELS;
  registerIpcHandler(
    account.supabaseLogin,
    answer('Login failed', async ({ email, password }) => {
      if (!hasHostedService()) return ipcFail(translateMain('account.noService'));
      const outcome = await supabaseAuthService.login(email, password);
      if ('error' in outcome) return ipcFail(outcome.error);
      // Comes after the error check, so a failed login leaves the monitoring's user as it was;
      // logout makes the same call with no user.
      setMonitoringUser(outcome.user);
      return ipcOk(outcome);
    }),
  );
  registerIpcHandler(
    account.supabaseLogout,
    answer('Logout failed', async () => {
      await supabaseAuthService.logout();
      setMonitoringUser();
      return ipcOk({ message: 'Logged out successfully' });
    }),
  );
  registerIpcHandler(
    account.supabaseGetSession,
    answer('Failed to get session', async () => {
      const { loggedIn, user = null, error } = await supabaseAuthService.getCurrentSession();
      // An error outweighs the other fields, and a user left undefined reaches the window as null.
      return error ? ipcFail(error) : ipcOk({ loggedIn, user });
    }),
  );
  registerIpcHandler(
    account.openExternal,
    answer('Failed to open the address', async ({ url }) => {
      await system.openExternal(url);
      return ipcOk({ message: 'ok' });
    }),
  );
  registerIpcHandler(
    account.changePassword,
    answer('Password change failed', async ({ oldPassword, newPassword }) => {
      const outcome = await supabaseAuthService.changePassword(oldPassword, newPassword);
      return 'error' in outcome ? ipcFail(outcome.error) : ipcOk(outcome);
    }),
  );
}
