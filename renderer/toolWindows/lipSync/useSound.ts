import { useState } from 'react';
import { LIP_SYNC_PROJECT_ID } from '../../../common/generation';
import { usePickedSound } from '../videoTools';
import { useSpeech } from './useSpeech';

/** The sound that is spoken: a file, or speech that was made here. */
export function useSound() {
  const [tab, setTab] = useState<'file' | 'tts'>('file');
  const picked = usePickedSound();
  const speaker = useSpeech(LIP_SYNC_PROJECT_ID);
  const { speech } = speaker;
  const spoken = speech && { path: speech.url, name: speech.name, url: speech.url, facts: speech.seconds };
  return {
    tab,
    speaker,
    picker: {
      ...picked,
      // Speech stays the sound until a file takes its place.
      file: picked.file ?? spoken,
      clear() {
        picked.clear();
        speaker.forget();
      },
      takes: (path: string) => tab === 'file' && picked.takes(path),
    },
    open(next: 'file' | 'tts') {
      if (next === 'tts') {
        picked.clear();
        speaker.forget();
      }
      setTab(next);
    },
  };
}
