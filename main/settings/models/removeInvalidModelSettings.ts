import {
  type ModelCatalogEntry,
  modelSettingsChanged,
  type RemovedModelSetting,
} from '../../../common/settings';
import { supabaseAuthService } from '../../account';
import { resolveNewApiCredentials } from '../credentials';
import { getSettings, updateSettings } from '../settingsFile';
import { forAccount, forOwnGateway } from './modelsOfGateways';

/**
 * Brings the stored model choices in line with the catalog: renames retired ids, empties choices that it no
 * longer offers, and answers the emptied ones. An empty catalog changes nothing. Neither does any while the user's own
 * gateway is in use, which has models of its own.
 */
export async function removeInvalidModelSettings(
  catalog: ModelCatalogEntry[],
): Promise<RemovedModelSetting[]> {
  if (catalog.length === 0) return [];
  if ((await resolveNewApiCredentials()).source === 'local') return [];
  const { newApi } = await getSettings();
  if (!modelSettingsChanged(newApi, forAccount(newApi, catalog).settings)) return [];

  let removed: RemovedModelSetting[] = [];
  await updateSettings((current) => {
    const cleaned = forAccount(current.newApi, catalog);
    removed = cleaned.removed;
    return { ...current, newApi: cleaned.settings };
  });
  if (removed.length > 0) console.warn('[settings] removed invalid model configs:', removed);
  return removed;
}

/** Once the user has signed out, the settings name the models of his own gateway again. */
export async function bringBackOwnModels(): Promise<void> {
  const { loggedIn } = await supabaseAuthService.getCurrentSession();
  if (loggedIn || supabaseAuthService.isOutOfReach || !(await getSettings()).newApi.ownModels) return;
  await updateSettings((current) => ({ ...current, newApi: forOwnGateway(current.newApi) }));
}
