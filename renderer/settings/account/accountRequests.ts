import { dataOf, useProjectStore, useSettingsStore } from '../../stores';

/** Signs in and takes up what the account brings with it; fails with the service's own words. */
export async function signIn(email: string, password: string, fallback: string): Promise<void> {
  const answer = await appBridge.account.supabaseLogin({ email, password }).catch(() => {
    throw new Error(fallback);
  });
  const { user } = dataOf(answer, fallback);
  if (!user) throw new Error(fallback);
  const { setAccountLoggedIn, setAccountUser } = useProjectStore.getState();
  setAccountLoggedIn(true);
  setAccountUser(user);
  const { loadVoices, loadModels, fetchNewApiCredentials } = useSettingsStore.getState();
  loadVoices().catch(() => {});
  void takeUpModels(loadModels);
  await fetchNewApiCredentials();
}

/** Signed out at once and in any case: the service may take long to answer, or not answer at all. */
export function signOut(): void {
  // The list of the account's models stays: there may be none of the own gateway to choose from.
  appBridge.account.supabaseLogout().then(
    () => takeUpModels(appBridge.models.fetch),
    () => {},
  );
  useProjectStore.getState().clearAccount();
}

/** Another gateway is in use: once the models were fetched, the settings name those that were chosen for it. */
async function takeUpModels(fetchModels: () => Promise<unknown>): Promise<void> {
  await fetchModels().catch(() => {});
  await useSettingsStore
    .getState()
    .loadSettings()
    .catch(() => {});
}

export async function changePassword(old: string, next: string, fallback: string): Promise<void> {
  const answer = await appBridge.account.changePassword({ oldPassword: old, newPassword: next });
  if (!answer.success) throw new Error(answer.error || fallback);
}

/** Until when the cloud storage can be used with the token that is in use. */
export async function readStorageExpiration(fallback: string): Promise<string> {
  return dataOf(await appBridge.oss.getStsToken(), fallback).expiration;
}

/** Answers until when the new token holds. */
export async function renewStorageToken(fallback: string): Promise<string> {
  await appBridge.oss.invalidateStsToken();
  return readStorageExpiration(fallback);
}
