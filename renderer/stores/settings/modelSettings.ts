/*
 * Names the model settings for the user and reports those that were removed because their model is
 * no longer offered.
 */
import type { ModelSettingKey, RemovedModelSetting } from '../../../common/settings';
import { t } from '../../language';
import { useToastStore } from '../../widgets';

/**
 * Typed over every `ModelSettingKey`, so a new setting without a label does not compile.
 */
export const MODEL_SETTING_LABEL_KEYS: Record<ModelSettingKey, string> = {
  chatModel: 'settings.chatModel',
  observerModel: 'settings.observerModel',
  imageModel: 'settings.imageModel',
  visionModel: 'settings.visionModel',
  ttsModel: 'settings.ttsModel',
  asrModel: 'settings.asrModel',
  videoModel: 'settings.videoModel',
  sfxModel: 'settings.sfxModel',
  voiceCloneModel: 'settings.voiceCloneModel',
};

/** Tells the user which of their choices the gateway no longer offers. */
export function notifyRemovedInvalidModels(removed: readonly Pick<RemovedModelSetting, 'key' | 'modelId'>[]) {
  if (removed.length === 0) return;
  // A key without a label falls back to itself. Two removals read as: Chat Model "x"; Image Model
  // "y".
  const details = removed.map(({ key, modelId }) =>
    t('settings.invalidModelRemovedItem', { label: t(MODEL_SETTING_LABEL_KEYS[key] ?? key), modelId }),
  );
  // One toast for the whole list, however many were removed.
  useToastStore.getState().addToast({
    message: t('settings.invalidModelRemoved', {
      details: details.join(t('settings.invalidModelRemovedSeparator')),
    }),
    tone: 'warning',
    duration: 8000,
  });
}
