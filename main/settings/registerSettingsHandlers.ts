/*
 * Answers a window's requests about settings, credentials and usage. Settings go out without their
 * keys, and what each window was shown is remembered, so that a later save can be compared with
 * it. A save stores first and then passes the result on to the language, the voices and the
 * agents' memory.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { type AppSettings, previewOfKey } from '../../common/settings';
import type { Requester } from '../../platform/desktop';
import { NewApiService } from '../remote';
import { answer, registerIpcHandler, registerIpcHandlerWithSender, setMainLanguage } from '../requests';
import { fetchAccountUsage } from './accountUsage';
import { type GatewayCredentials, resetNewApiCredentials, resolveNewApiCredentials } from './credentials';
import { getSettings, normalizeSettings, saveSettings } from './settingsFile';
import { withoutKeys } from './settingsKeys';
import { listGatewayModels, validateGatewayKey, validateSearchServer } from './validateApiKey';
import { takeOwnVoices } from './voices/voiceCatalog';

/**
 * What a window read last. It stands in for `base` when a whole record is saved without one, or the save would undo
 * what others changed since. A window that reads in several places names its `base`, as ours do.
 */
const lastShown = new WeakMap<Requester, AppSettings>();

/**
 * What is remembered is the copy without keys, just as the window has it; compared with the full
 * settings, its key fields would look changed.
 */
function show(settings: AppSettings, window: Requester): AppSettings {
  const shown = withoutKeys(settings);
  lastShown.set(window, shown);
  return shown;
}

/** Not just the few keys that somebody chose. */
function isWhole(settings: AppSettings): boolean {
  // Measured by the keys that `normalizeSettings` fills in for an empty record. A setting without
  // a default may be absent, and the record still counts as whole.
  return Object.keys(normalizeSettings({})).every((key) => key in settings);
}

/** `refreshObserverModel` lets the agents' memory take up the model that the saved settings name. */
export function registerSettingsHandlers(refreshObserverModel: () => unknown): void {
  const { settings } = IPC_CHANNELS;
  registerIpcHandlerWithSender(
    settings.get,
    answer('Failed to read settings', async (_, window) => ipcOk(show(await getSettings(), window))),
  );
  registerIpcHandlerWithSender(
    settings.save,
    answer('Failed to save settings', async (payload, window) => {
      if (!payload?.settings || typeof payload.settings !== 'object') throw new Error('settings is required');
      // A named base wins. A whole record without one is compared with what the window saw last,
      // and a part such as { theme: 'light' } with an empty record.
      const base = payload.base ?? (isWhole(payload.settings) ? lastShown.get(window) : undefined) ?? {};
      const saved = await saveSettings(payload.settings, base);
      // From here on, errors are worded in the language just saved.
      setMainLanguage(saved.language);
      takeOwnVoices(saved);
      // If this rejects, the window is told of the failure, but the settings stay stored and
      // `lastShown` keeps the earlier record.
      await refreshObserverModel();
      return ipcOk(show(saved, window));
    }),
  );
  registerIpcHandler(
    settings.validateApiKey,
    answer('Failed to validate API key', async (payload = {}) => {
      // Any service other than `searxng`, or none, is tested as a gateway.
      const validate = payload.service === 'searxng' ? validateSearchServer : validateGatewayKey;
      return ipcOk({ valid: await validate(payload) });
    }),
  );
  registerIpcHandler(
    settings.listGatewayModels,
    answer('Failed to list models', async (access) => ipcOk(await listGatewayModels(access))),
  );
  registerIpcHandler(
    settings.getNewApiCredentials,
    answer('Failed to get credentials', async () => ipcOk(preview(await resolveNewApiCredentials()))),
  );
  registerIpcHandler(
    settings.resetNewApiCredentials,
    answer('Failed to reset credentials', async () => ipcOk(preview(await resetNewApiCredentials()))),
  );
  registerIpcHandler(
    settings.getNewApiUsage,
    answer('Failed to fetch NewAPI usage', async () => {
      const { baseUrl, apiKey } = await resolveNewApiCredentials();
      // `||` and not `??`: an empty address also gives way to the one in the settings.
      const configured = baseUrl || (await getSettings()).newApi.baseUrl || '';
      return ipcOk(await new NewApiService(configured, apiKey).getUsage());
    }),
  );
  registerIpcHandler(
    settings.getNewApiAccountUsage,
    answer('Failed to fetch account usage', async (payload) => ipcOk(await fetchAccountUsage(payload?.days))),
  );
}

/**
 * Source and address go out whole, the key as a preview such as `sk-d****0001`.
 */
function preview({ source, baseUrl, apiKey }: GatewayCredentials): GatewayCredentials {
  return { source, baseUrl, apiKey: previewOfKey(apiKey) };
}
