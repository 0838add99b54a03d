import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { previewOfKey } from '../../common/settings';
import { NewApiService } from '../remote';
import { answer, registerIpcHandler, setMainLanguage } from '../shell';
import { fetchAccountUsage } from './accountUsage';
import { type GatewayCredentials, resetNewApiCredentials, resolveNewApiCredentials } from './credentials';
import { getSettings, saveSettings } from './settingsFile';
import { withoutKeys } from './settingsKeys';
import { validateGatewayKey, validateSearchServer } from './validateApiKey';

/** `refreshObserverModel` lets the agents' memory take up the model that the saved settings name. */
export function registerSettingsHandlers(refreshObserverModel: () => unknown = () => undefined): void {
  const { settings } = IPC_CHANNELS;
  registerIpcHandler(
    settings.get,
    answer('Failed to read settings', async () => ipcOk(withoutKeys(await getSettings()))),
  );
  registerIpcHandler(
    settings.save,
    answer('Failed to save settings', async (payload) => {
      if (!payload?.settings || typeof payload.settings !== 'object') throw new Error('settings is required');
      const saved = await saveSettings(payload.settings, payload.base ?? {});
      setMainLanguage(saved.language);
      await refreshObserverModel();
      return ipcOk(withoutKeys(saved));
    }),
  );
  registerIpcHandler(
    settings.validateApiKey,
    answer('Failed to validate API key', async (payload = {}) => {
      const validate = payload.service === 'searxng' ? validateSearchServer : validateGatewayKey;
      return ipcOk({ valid: await validate(payload) });
    }),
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
      const configured = baseUrl || (await getSettings()).newApi.baseUrl || '';
      return ipcOk(await new NewApiService(configured, apiKey).getUsage());
    }),
  );
  registerIpcHandler(
    settings.getNewApiAccountUsage,
    answer('Failed to fetch account usage', async (payload) => ipcOk(await fetchAccountUsage(payload?.days))),
  );
}

function preview({ source, baseUrl, apiKey }: GatewayCredentials): GatewayCredentials {
  return { source, baseUrl, apiKey: previewOfKey(apiKey) };
}
