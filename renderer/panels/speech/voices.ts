import {
  type AppSettings,
  DEFAULT_TTS_VOICES,
  readOwnVoices,
  type TtsVoice,
  toOwnVoice,
} from '../../../common/settings';
import { useTranslation } from '../../language';
import { useProjectStore, useSettingsStore } from '../../stores';

/** The list of the account, else of the program. */
function listedVoices({ newApi: { ttsVoices } }: AppSettings): readonly TtsVoice[] {
  return ttsVoices?.length ? ttsVoices : DEFAULT_TTS_VOICES;
}

/** Those that the user has entered for his own gateway. They count while no account gives another. */
export function ownVoicesOf({ newApi }: AppSettings): string[] {
  return useProjectStore.getState().accountLoggedIn ? [] : readOwnVoices(newApi);
}

/** The voices to choose from. */
export function voicesOf(settings: AppSettings): readonly TtsVoice[] {
  const own = ownVoicesOf(settings);
  return own.length > 0 ? own.map((id) => ({ id, name: id })) : listedVoices(settings);
}

/** The same in the words of the user's language, where the program has them. Nothing until the settings are here. */
export const useVoices = () => useVoicesBy(voicesOf);

/** With which voice a node would speak now: what has spoken may name one that the own gateway does not have. */
export function useVoiceToOrder(voice: string | undefined): string | undefined {
  const settings = useSettingsStore((state) => state.settings);
  return settings ? toOwnVoice(voice ?? '', ownVoicesOf(settings)) : voice;
}

/** Those that can be listened to: what clones a voice takes any recording, also with a gateway that has other voices. */
export const useVoiceSamples = () =>
  useVoicesBy((settings) => listedVoices(settings).filter(({ previewUrl }) => previewUrl));

/** What a voice is called, also one that is not offered any more. */
export function useVoiceName(): (id: string) => string {
  const voices = useVoicesBy((settings) => [...voicesOf(settings), ...listedVoices(settings)]);
  return (id) => voices?.find((voice) => voice.id === id)?.name ?? id;
}

function useVoicesBy(choose: (settings: AppSettings) => readonly TtsVoice[]): TtsVoice[] | undefined {
  const { t } = useTranslation();
  const settings = useSettingsStore((state) => state.settings);
  // Whose list it is changes with the account.
  useProjectStore((state) => state.accountLoggedIn);
  if (!settings) return undefined;
  const inWords = (name: string) => t(`settings.voices.builtIn.${name}`, name);
  return choose(settings).map((voice) => ({
    ...voice,
    name: inWords(voice.name),
    category: voice.category && inWords(voice.category),
  }));
}
