import { useEffect, useRef } from 'react';
import { DEFAULT_TTS_VOICES, type TtsVoice } from '../../../common/settings';
import { useProjectStore, useSettingsStore } from '../../stores';
import { useVoices, voicesOf } from './voices';

/**
 * Gives a node the first voice when nobody offers its own any more. While the account's list cannot be had, the
 * program's own few voices stand in for it, and say nothing about a chosen one.
 */
export function useOfferedVoice(voice: string | undefined, onChange: (id: string) => void): void {
  const voices = useVoices();
  const isOffered = !voices || voices.some(({ id }) => id === voice);
  const latest = useRef(onChange);
  latest.current = onChange;
  useEffect(() => {
    if (isOffered) return;
    let isGone = false;
    void loadHostedVoices().then(() => {
      const { settings } = useSettingsStore.getState();
      const now = settings ? voicesOf(settings) : [];
      const first = now[0]?.id;
      if (isGone || first === undefined || now.some(({ id }) => id === voice)) return;
      if (voice?.trim() && isStandIn(now)) return;
      console.warn(
        '[speech] The voice is not offered any more:',
        voice,
        'The first one takes its place:',
        first,
      );
      latest.current(first);
    });
    return () => {
      isGone = true;
    };
  }, [isOffered, voice]);
}

const isStandIn = (voices: readonly TtsVoice[]) =>
  voices.every(({ id }) => DEFAULT_TTS_VOICES.some((builtIn) => builtIn.id === id));

/** Right after the start the voices of the account may still be on their way. */
async function loadHostedVoices(): Promise<void> {
  if (!useProjectStore.getState().accountLoggedIn) return;
  await useSettingsStore
    .getState()
    .loadVoices()
    .catch(() => {});
}
