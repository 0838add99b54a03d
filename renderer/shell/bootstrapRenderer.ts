import { useProjectStore, useSettingsStore } from '../stores';

/**
 * Asks the main process for everything that the page shows from memory until then. Without settings the rest
 * stays as it was; whatever belongs to the account is asked for only while somebody is signed in.
 */
export async function bootstrapRenderer(): Promise<void> {
  await useSettingsStore.getState().loadSettings();
  await loadAccount();
  await useProjectStore.getState().loadProjects();
}

async function loadAccount(): Promise<void> {
  const { setAccountLoggedIn, setAccountUser, clearAccount } = useProjectStore.getState();
  const answer = await appBridge.account.supabaseGetSession().catch(() => undefined);
  if (!answer?.success || !answer.data.loggedIn || !answer.data.user) return clearAccount();
  setAccountLoggedIn(true);
  setAccountUser(answer.data.user);
  const { loadVoices, loadModels, fetchNewApiCredentials } = useSettingsStore.getState();
  // Each may fail alone: the lists have built-in or empty stand-ins.
  await loadVoices().catch(() => {});
  await loadModels();
  void fetchNewApiCredentials();
}
