import { onSettingsSavedElsewhere, useProjectStore, useSettingsStore } from '../stores';

/** What is saved in one window, such as over a tool, holds in all. */
export function followSettings(): void {
  onSettingsSavedElsewhere(async () => {
    const { loadSettings, loadVoices } = useSettingsStore.getState();
    try {
      await loadSettings();
      // They come with the account, not with the settings.
      if (useProjectStore.getState().accountLoggedIn) await loadVoices();
    } catch (error) {
      console.error('[settings] Not read anew:', error);
    }
  });
}
