import { textOf } from '../../common/json';
import type { ModelSettingKey } from '../../common/settings';
import { getModelSettings, modelService } from '../settings';

const KINDS = {
  imageModel: 'image',
  ttsModel: 'speech',
  videoModel: 'video',
  sfxModel: 'sound effects',
  voiceCloneModel: 'voice clone',
} satisfies Partial<Record<ModelSettingKey, string>>;

/** The model that an order names, else the one of the settings. Without one nothing can be ordered: throws. */
export async function modelFor(key: keyof typeof KINDS, named: unknown): Promise<string> {
  const model = await findModelFor(key, named);
  if (!model) throw new Error(`Please configure a ${KINDS[key]} model in Settings`);
  return model;
}

/** The same for work that can be done by a model of another kind: empty when there is none. */
export async function findModelFor(key: ModelSettingKey, named: unknown): Promise<string> {
  return textOf(named)?.trim() || modelService.resolveModelSetting(key, await getModelSettings());
}
