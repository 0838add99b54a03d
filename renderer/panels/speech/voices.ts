import { type AppSettings, DEFAULT_TTS_VOICES, type TtsVoice } from '../../../common/settings';
import { useSettingsStore } from '../../stores';

/** The voices to choose from. */
export function voicesOf(settings: AppSettings): readonly TtsVoice[] {
  const { ttsVoices } = settings.newApi;
  return ttsVoices?.length ? ttsVoices : DEFAULT_TTS_VOICES;
}

/** Nothing until the settings are here. */
export function useVoices(): readonly TtsVoice[] | undefined {
  const settings = useSettingsStore((state) => state.settings);
  return settings ? voicesOf(settings) : undefined;
}
