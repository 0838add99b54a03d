import type { GatewaySettings } from './AppSettings';
import { DEFAULT_TTS_VOICES } from './defaults';
import { AI_MUSIC_MODEL_ID } from './models';

// What the user has entered for a gateway of his own. With an account's gateway nobody reads it.

type Entered = Pick<Partial<GatewaySettings>, 'ownVoices' | 'musicModel'>;

/** The names of the gateway's voices, as its orders take them; empty while none are entered. */
export function readOwnVoices({ ownVoices = '' }: Entered): string[] {
  return [...new Set(ownVoices.split(/[,，、;；\n]/).flatMap((name) => name.trim() || []))];
}

/** Before there was a field for it, all music was ordered from one model: a file without the key goes on with that. */
export function musicModelOf({ musicModel = AI_MUSIC_MODEL_ID }: Entered): string {
  return musicModel;
}

/**
 * The voice to order where a node names one that the gateway may not have: the program's own become the entered ones in
 * their order, so that speakers stay apart, any other the first.
 */
export function toOwnVoice(voice: string, own: readonly string[]): string {
  if (own.length === 0 || own.includes(voice)) return voice;
  const place = DEFAULT_TTS_VOICES.findIndex(({ id }) => id === voice);
  return own[Math.max(place, 0) % own.length]!;
}
