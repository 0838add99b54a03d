import { useSettingsStore } from '../stores';
import { applyThemeMode, onSystemThemeChange } from './theme';

/** Gives the page the chosen theme, now and after each change of the choice or of the system. */
export function followTheme(): void {
  applyThemeMode(useSettingsStore.getState().theme);
  useSettingsStore.subscribe(({ theme }, last) => {
    if (theme !== last.theme) applyThemeMode(theme);
  });
  onSystemThemeChange(() => {
    if (useSettingsStore.getState().theme === 'system') applyThemeMode('system');
  });
}
