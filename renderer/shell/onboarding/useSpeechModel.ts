/*
 * Adds two things to the local speech engine: a notice when a download ends, and a mark in the
 * settings once the model is ready. The notice comes from comparing the engine's status with the
 * one before, which is kept in a ref. A model that is already there when the hook mounts therefore
 * causes none.
 */
import { useEffect, useRef } from 'react';
import { useTranslation } from '../../language';
import { useLocalAsrEngine } from '../../settings';
import { useSettingsStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { secondsSince } from './useDependencies';

/** The speech model in the folder that the settings name. How a download ends is said in a notice. */
export function useSpeechModel(name: string) {
  const { t } = useTranslation();
  const modelPath = useSettingsStore(({ settings }) => settings?.localAsr.modelPath ?? '');
  const speech = useLocalAsrEngine(modelPath, {
    onModelReady: () => void noteModel().catch(() => undefined),
  });
  const { engine } = speech;
  const before = useRef(engine.status);
  const startedAt = useRef(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each change of the state
  useEffect(() => {
    const wasDownloading = before.current === 'downloading';
    // Stored before the early return, or the next change would be compared with an outdated
    // status.
    before.current = engine.status;
    // A download that is already running on mount is timed from the mount.
    if (engine.status === 'downloading') startedAt.current = Date.now();
    if (!wasDownloading) return;
    const { addToast } = useToastStore.getState();
    const say = (key: string) => `${name} ${t(`onboarding.step1.${key}`)}`;
    if (engine.status === 'ready') {
      const message = `${say('asrDownloadSuccess')} (${secondsSince(startedAt.current)}s)`;
      addToast({ message, tone: 'success', duration: 5000 });
    }
    if (engine.status === 'error') {
      const reason = engine.error || t('onboarding.step1.unknownError');
      addToast({ message: `${say('asrDownloadFailed')}: ${reason}`, duration: 8000 });
    }
  }, [engine.status]);

  return { ...speech, hasFolder: modelPath !== '' };
}

/** The settings remember that there is a model. */
async function noteModel(): Promise<void> {
  const { loadSettings, saveSettings } = useSettingsStore.getState();
  const settings = await loadSettings();
  // With the mark already set, nothing is written.
  if (settings.localAsr.modelDownloaded) return;
  await saveSettings({ ...settings, localAsr: { ...settings.localAsr, modelDownloaded: true } }, settings);
}
