import { textOf } from '../../common/json';
import { AI_MUSIC_MODEL_ID, type ModelSettingKey, musicModelOf } from '../../common/settings';
import { getModelSettings, getSettings, modelService, resolveNewApiCredentials } from '../settings';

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

/**
 * The model for music. All nodes name the account's; with a gateway of the user's own that means the one of the settings.
 */
export async function musicModelFor(named: unknown): Promise<string> {
  const model = textOf(named)?.trim() || AI_MUSIC_MODEL_ID;
  if (model !== AI_MUSIC_MODEL_ID || (await resolveNewApiCredentials()).source !== 'local') return model;
  const own = musicModelOf((await getSettings()).newApi).trim();
  if (!own) throw new Error('Please configure a music model in Settings');
  return own;
}

/** As `modelFor`, for work that can be done by a model of another kind: empty when there is none. */
export async function findModelFor(key: ModelSettingKey, named: unknown): Promise<string> {
  return textOf(named)?.trim() || modelService.resolveModelSetting(key, await getModelSettings());
}
