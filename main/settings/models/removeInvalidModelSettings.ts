import {
  dropInvalidModelSettings,
  type ModelCatalogEntry,
  modelSettingsChanged,
  type RemovedModelSetting,
} from '../../../common/settings';
import { getSettings, updateSettings } from '../settingsFile';

/**
 * Brings the stored model choices in line with the catalog: renames retired ids, empties choices that it no
 * longer offers, and answers the emptied ones. An empty catalog changes nothing.
 */
export async function removeInvalidModelSettings(
  catalog: ModelCatalogEntry[],
): Promise<RemovedModelSetting[]> {
  if (catalog.length === 0) return [];
  const { newApi } = await getSettings();
  if (!modelSettingsChanged(newApi, dropInvalidModelSettings(newApi, catalog).settings)) return [];

  let removed: RemovedModelSetting[] = [];
  await updateSettings((current) => {
    const cleaned = dropInvalidModelSettings(current.newApi, catalog);
    removed = cleaned.removed;
    return { ...current, newApi: cleaned.settings };
  });
  if (removed.length > 0) console.warn('[settings] removed invalid model configs:', removed);
  return removed;
}
