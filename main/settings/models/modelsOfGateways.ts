import {
  dropInvalidModelSettings,
  type GatewaySettings,
  type ModelCatalogEntry,
  type RemovedModelSetting,
} from '../../../common/settings';
import { type GatewayCredentials, knownGatewaySource, resolveNewApiCredentials } from '../credentials';
import { getSettings } from '../settingsFile';
import { modelService } from './ModelService';

type Settings = Partial<GatewaySettings>;

/** The gateway settings with those model names that the gateway in use knows: that of the account, or the user's own. */
export async function getModelSettings(): Promise<Settings> {
  return settingsFor((await resolveNewApiCredentials()).source);
}

/** The same by the gateway that was in use last: the account's service is not asked, and need not answer. */
export function getKnownModelSettings(): Promise<Settings> {
  return settingsFor(knownGatewaySource());
}

async function settingsFor(source: GatewayCredentials['source']): Promise<Settings> {
  const { newApi } = await getSettings();
  return source === 'local'
    ? forOwnGateway(newApi)
    : forAccount(newApi, modelService.getCachedModels() ?? []).settings;
}

/** The choices for the user's own gateway are back; those made for the account's wait until that is in use again. */
export function forOwnGateway(settings: Settings): Settings {
  return exchange(settings, 'ownModels', 'accountModels');
}

/** The other way round. What the catalog does not offer is taken for a name of the own gateway. */
export function forAccount(
  settings: Settings,
  catalog: readonly ModelCatalogEntry[],
): { settings: Settings; removed: RemovedModelSetting[] } {
  const { settings: judged, removed } = dropInvalidModelSettings(
    exchange(settings, 'accountModels', 'ownModels'),
    catalog,
  );
  if (removed.length === 0) return { settings: judged, removed };
  const emptied = Object.fromEntries(removed.map(({ key, modelId }) => [key, modelId]));
  return { settings: { ...judged, ownModels: { ...judged.ownModels, ...emptied } }, removed };
}

type SetAside = 'ownModels' | 'accountModels';

/** Takes up the names of one gateway, and sets aside those that stood in their place. */
function exchange(settings: Settings, from: SetAside, to: SetAside): Settings {
  const names = settings[from];
  if (!names) return settings;
  const replaced = Object.keys(names).map((key) => [key, settings[key as keyof typeof names] ?? '']);
  const exchanged = { ...settings, ...names, [to]: { ...settings[to], ...Object.fromEntries(replaced) } };
  delete exchanged[from];
  return exchanged;
}
