import { IPC_CHANNELS } from '../../../bridge';
import type { TtsVoice } from '../../../common/settings';
import { registerIpcHandler } from '../../requests';
import { voiceService, voicesOrDefault } from './VoiceService';
import { refreshVoiceCatalogContext } from './voiceCatalog';

/** Both channels ask the hosted list; without one they answer the built-in voices. */
export function registerVoiceHandlers(): void {
  registerIpcHandler(IPC_CHANNELS.voices.fetch, () => offerVoices('[voices:fetch]'));
  registerIpcHandler(IPC_CHANNELS.voices.refresh, async () => {
    console.info('[voices:refresh] starting — always fetching fresh data from Supabase...');
    return offerVoices('[voices:refresh]');
  });
}

async function offerVoices(tag: string): Promise<TtsVoice[]> {
  const hosted = await voiceService.fetchVoices();
  if (hosted?.length) {
    console.info(`${tag} success: ${hosted.length} voices loaded`);
  } else {
    const reason = hosted
      ? 'returned 0 voices (empty table)'
      : 'returned null (likely no Supabase session or query error)';
    console.warn(`${tag} VoiceService ${reason}, falling back to defaults`);
  }
  const voices = voicesOrDefault(hosted);
  await refreshVoiceCatalogContext(voices);
  return voices;
}
