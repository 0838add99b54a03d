import { textOf } from '../../common/json';
import type { ModelSettingKey } from '../../common/settings';
import { getSettings, modelService } from '../settings';

/** The model that an order names, else the one of the settings; empty when there is none. */
export async function modelFor(key: ModelSettingKey, named: unknown): Promise<string> {
  return textOf(named)?.trim() || modelService.resolveModelSetting(key, (await getSettings()).newApi);
}
