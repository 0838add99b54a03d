import { type AppSettings, DEFAULT_TTS_VOICES, type TtsVoice } from '../../../common/settings';
import { useTranslation } from '../../language';
import { useSettingsStore } from '../../stores';

/** The voices to choose from. */
export function voicesOf(settings: AppSettings): readonly TtsVoice[] {
  const { ttsVoices } = settings.newApi;
  return ttsVoices?.length ? ttsVoices : DEFAULT_TTS_VOICES;
}

/** The same in the words of the user's language, where the program has them. Nothing until the settings are here. */
export function useVoices(): readonly TtsVoice[] | undefined {
  const { t } = useTranslation();
  const settings = useSettingsStore((state) => state.settings);
  if (!settings) return undefined;
  const inWords = (name: string) => t(`settings.voices.builtIn.${name}`, name);
  return voicesOf(settings).map((voice) => ({
    ...voice,
    name: inWords(voice.name),
    category: voice.category && inWords(voice.category),
  }));
}
