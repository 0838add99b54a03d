import { type AppSettings, isKeyPlaceholder } from '../../common/settings';
import { gatewayRoot } from '../remote';
import { translateMain } from '../requests';
import { resolveLocalNewApiKey } from './credentials';
import { getSettings } from './settingsFile';

export function refuseOtherAddress(): never {
  throw new Error(translateMain('settings.enterKeyAgain'));
}

/**
 * The key for settings that a window sent: the one typed there, else the stored one, which goes only to
 * the stored address. Fails when there is none.
 */
export async function chooseGatewayKey(settings: AppSettings): Promise<string> {
  const typed = settings.newApi.apiKey?.trim();
  const key = await resolveLocalNewApiKey(settings);
  if (typed && !isKeyPlaceholder(typed)) return key;
  const stored = (await getSettings()).newApi.baseUrl ?? '';
  if (gatewayRoot(settings.newApi.baseUrl ?? '') !== gatewayRoot(stored)) refuseOtherAddress();
  return key;
}
