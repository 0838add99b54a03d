import type { AccountUser } from '../../common/account';
import { useProjectStore, useSettingsStore } from '../stores';

/**
 * Asks the main process for everything that the page shows from memory until then. Without settings the rest
 * stays as it was; whatever belongs to the account is asked for only while somebody is signed in.
 */
export async function bootstrapRenderer(): Promise<void> {
  await useSettingsStore.getState().loadSettings();
  // The projects lie on this machine: they must not wait for an account service that does not answer.
  await Promise.all([loadAccount(), useProjectStore.getState().loadProjects()]);
}

const ACCOUNT_RETRY_MS = 60_000;

/**
 * Who was signed in before and is not now may only have started without the network, or while the service was down:
 * the window asks again until somebody is signed in.
 */
async function loadAccount(wasLoggedIn = useProjectStore.getState().accountLoggedIn): Promise<void> {
  const userBefore = useProjectStore.getState().accountUser;
  const answer = await appBridge.account.supabaseGetSession().catch(() => undefined);
  // Whoever signed in or out meanwhile knows better.
  if (useProjectStore.getState().accountUser !== userBefore) return;
  if (answer?.success && answer.data.loggedIn && answer.data.user) return takeUpAccount(answer.data.user);
  useProjectStore.getState().clearAccount();
  if (!wasLoggedIn) return;
  setTimeout(() => {
    if (!useProjectStore.getState().accountLoggedIn) void loadAccount(wasLoggedIn);
  }, ACCOUNT_RETRY_MS);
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
}
