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
  const { loadVoices, fetchNewApiCredentials } = useSettingsStore.getState();
  loadVoices().catch(() => {});
  void takeUpModels();
  await fetchNewApiCredentials();
}

/** Signed out at once and in any case: the service may take long to answer, or not answer at all. */
export function signOut(): void {
  appBridge.account.supabaseLogout().then(takeUpModels, () => {});
  useProjectStore.getState().clearAccount();
}

/** Another gateway is in use, with other models, and the settings name those that were chosen for it. */
async function takeUpModels(): Promise<void> {
  const { loadModels, loadSettings } = useSettingsStore.getState();
  await loadModels();
  await loadSettings().catch(() => {});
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
