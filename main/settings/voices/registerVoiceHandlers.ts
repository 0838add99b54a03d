import { isDeepStrictEqual } from 'node:util';
import { IPC_CHANNELS } from '../../../bridge';
import type { TtsVoice } from '../../../common/settings';
import { registerIpcHandler } from '../../requests';
import { getSettings, updateSettings } from '../settingsFile';
import { voiceService, voicesOrDefault } from './VoiceService';
import { refreshVoiceCatalogContext } from './voiceCatalog';

/**
 * Both channels ask the hosted list; for those without one there are the built-in voices. While the service is away the
 * list that was there last stays, for the agents too, and a refresh answers nothing.
 */
export function registerVoiceHandlers(): void {
  registerIpcHandler(IPC_CHANNELS.voices.fetch, async () => (await offerVoices()) ?? knownVoices());
  registerIpcHandler(IPC_CHANNELS.voices.refresh, async () => (await offerVoices()) ?? []);
}

async function offerVoices(): Promise<TtsVoice[] | undefined> {
  const hosted = await voiceService.fetchVoices();
  if (!hosted) return undefined;
  const voices = voicesOrDefault(hosted);
  await refreshVoiceCatalogContext(voices);
  await keepVoices(voices).catch((error) => console.warn('[voices] The list is not kept:', error.message));
  return voices;
}

async function knownVoices(): Promise<TtsVoice[]> {
  return voicesOrDefault((await getSettings()).newApi.ttsVoices);
}

/** For days without the service. */
async function keepVoices(ttsVoices: TtsVoice[]): Promise<void> {
  if (isDeepStrictEqual(await knownVoices(), ttsVoices)) return;
  await updateSettings((settings) => ({ ...settings, newApi: { ...settings.newApi, ttsVoices } }));
}
