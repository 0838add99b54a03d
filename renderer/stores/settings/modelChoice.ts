import type { ProjectRecord } from '../../../common/project';
import { type ModelSettingKey, type ModelType, pickModelForSetting } from '../../../common/settings';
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

export function resolveProjectChatModel(project: Pick<ProjectRecord, 'chatModel'>): string {
  return project.chatModel?.trim() || resolveModelForType('chat');
}

/** A label for narrow places: "vendor/model-name" shows as "model-name", cut after 24 characters. */
export function shortModelLabel(modelId: string, displayName?: string): string {
  const label = displayName?.trim() || modelId.split('/').at(-1) || modelId;
  return label.length > 24 ? `${label.slice(0, 22)}…` : label;
}
