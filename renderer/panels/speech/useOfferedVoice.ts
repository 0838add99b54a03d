import { useEffect, useRef } from 'react';
import { DEFAULT_TTS_VOICES, type TtsVoice, toOwnVoice } from '../../../common/settings';
import { useProjectStore, useSettingsStore } from '../../stores';
import { ownVoicesOf, useVoices, voicesOf } from './voices';

/**
 * Gives a node the first voice when nobody offers its own any more. While the account's list cannot be had, the
 * program's own few voices stand in for it, and say nothing about a chosen one. Whoever has spoken already (`isMade`)
 * keeps the voice: with another one the speech would be outdated, and paid for again.
 */
export function useOfferedVoice(
  voice: string | undefined,
  onChange: (id: string) => void,
  isMade = false,
): void {
  const voices = useVoices();
  const isOffered = isMade || !voices || voices.some(({ id }) => id === voice);
  const latest = useRef(onChange);
  latest.current = onChange;
  useEffect(() => {
    if (isOffered) return;
    let isGone = false;
    void loadHostedVoices().then(() => {
      const { settings } = useSettingsStore.getState();
      const now = settings ? voicesOf(settings) : [];
      const own = settings ? ownVoicesOf(settings) : [];
      const next = own.length > 0 ? toOwnVoice(voice ?? '', own) : now[0]?.id;
      if (isGone || next === undefined || now.some(({ id }) => id === voice)) return;
      if (voice?.trim() && isStandIn(now)) return;
      console.warn('[speech] The voice is not offered any more:', voice, 'Another takes its place:', next);
      latest.current(next);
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
