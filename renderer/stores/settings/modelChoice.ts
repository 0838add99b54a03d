import type { ProjectRecord } from '../../../common/project';
import {
  type ModelCatalogEntry,
  type ModelSettingKey,
  type ModelType,
  modelsOfType,
  pickModelForSetting,
  usualModelsOfType,
} from '../../../common/settings';
import { useSettingsStore } from './useSettingsStore';

/** The setting that holds the model of a kind. Speech recognition has none: its screens name the model. */
export const MODEL_TYPE_SETTING_KEYS: Partial<Record<ModelType, ModelSettingKey>> = {
  chat: 'chatModel',
  image: 'imageModel',
  vision: 'visionModel',
  tts: 'ttsModel',
  video: 'videoModel',
  sfx: 'sfxModel',
  'voice-clone': 'voiceCloneModel',
};

/** The model to use: the one chosen in the settings, else the catalog's default; "" when there is neither. */
export function resolveModelForType(type: ModelType): string {
  const key = MODEL_TYPE_SETTING_KEYS[type];
  if (!key) return '';
  const { settings, availableModels } = useSettingsStore.getState();
  return pickModelForSetting(key, settings?.newApi, availableModels);
}

/**
 * What a field offers for a kind of model: all that the user's own gateway lists, which does not say what each can do, else
 * what the catalog has of the kind. `only` is the one that can do the work.
 */
export function offerModels(
  type: ModelType,
  gatewayModels: readonly string[],
  catalog: readonly ModelCatalogEntry[] | null,
  only?: string,
): ModelCatalogEntry[] {
  const listed = gatewayModels.map((id) => ({ id, displayName: id, type, tags: [], sortOrder: 0 }));
  const offered = listed.length > 0 ? listed : (catalog ?? []);
  return only
    ? modelsOfType(offered, type).filter(({ id }) => id.trim().toLowerCase() === only)
    : usualModelsOfType(offered, type);
}

export function resolveProjectChatModel(project: Pick<ProjectRecord, 'chatModel'>): string {
  return project.chatModel?.trim() || resolveModelForType('chat');
}

/** A label for narrow places: "vendor/model-name" shows as "model-name", cut after 24 characters. */
export function shortModelLabel(modelId: string, displayName?: string): string {
  const label = displayName?.trim() || modelId.split('/').at(-1) || modelId;
  return label.length > 24 ? `${label.slice(0, 22)}…` : label;
}
