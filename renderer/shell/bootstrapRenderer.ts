import type { AccountUser } from '../../common/account';
import { messageOf } from '../../common/errors';
import { hasHostedService } from '../hasHostedService';
import { useFontCatalogStore, useProjectStore, useSettingsStore } from '../stores';

/**
 * Asks the main process for everything that the page shows from memory until then. Without settings the rest
 * stays as it was; whatever belongs to the account is asked for only while somebody is signed in.
 */
export async function bootstrapRenderer(): Promise<void> {
  try {
    await useSettingsStore.getState().loadSettings();
  } catch (error) {
    useProjectStore.setState({ isListAwaited: false, listFailure: messageOf(error) });
    throw error;
  }
  // The projects lie on this machine: they must not wait for an account service that does not answer.
  await Promise.all([loadAccount(), useProjectStore.getState().loadProjects()]);
}

const ACCOUNT_RETRY_MS = 60_000;

/**
 * Takes up the account that the main process knows. Until there is one the window asks again: the program may have
 * started without the network, also the last time, or while the service was down. Whoever comes back to this window may
 * have signed in in another.
 */
async function loadAccount(): Promise<void> {
  const userBefore = useProjectStore.getState().accountUser;
  const answer = await appBridge.account.supabaseGetSession().catch(() => undefined);
  // Whoever signed in or out meanwhile knows better.
  if (useProjectStore.getState().accountUser !== userBefore) return;
  if (answer?.success && answer.data.loggedIn && answer.data.user) return takeUpAccount(answer.data.user);
  useProjectStore.getState().clearAccount();
  if (!hasHostedService()) return;
  const askAgain = () => {
    clearTimeout(timer);
    removeEventListener('focus', askAgain);
    if (!useProjectStore.getState().accountLoggedIn) void loadAccount();
  };
  const timer = setTimeout(askAgain, ACCOUNT_RETRY_MS);
  addEventListener('focus', askAgain);
}

/** Shows who is signed in, and asks for what the account brings with it. */
async function takeUpAccount(user: AccountUser): Promise<void> {
  const { setAccountLoggedIn, setAccountUser } = useProjectStore.getState();
  setAccountLoggedIn(true);
  setAccountUser(user);
  const { loadVoices, loadModels, fetchNewApiCredentials } = useSettingsStore.getState();
  // Each may fail alone: the lists have built-in or empty stand-ins.
  await loadVoices().catch(() => {});
  await loadModels();
  void fetchNewApiCredentials();
  void useFontCatalogStore.getState().loadFonts();
}
