/*
 * Shows one of two views, depending on whether the speaker holds a speech: an editor for text and
 * voice, or a player for the result. The speech, its error and the waiting belong to `useSpeech`
 * and come in through `speaker`, while the typed words and the chosen voice live here. Forgetting
 * the speech therefore leads back to the editor with both still filled in.
 */
import { useState } from 'react';
import { useTranslation } from '../../language';
import { useOfferedVoice, useSoundPreview, useVoices, VoiceSelect } from '../../panels';
import { Button, TextArea, WaveformPlayer } from '../../widgets';
import type { useSpeech } from './useSpeech';

interface SpeechFieldProps {
  speaker: ReturnType<typeof useSpeech>;
  disabled: boolean;
}

/** A text and a voice, then the speech that was made of them. */
export function SpeechField({ speaker, disabled }: SpeechFieldProps) {
  const { t } = useTranslation();
  const text = (key: string, values?: Record<string, string>) => t(`tools.lipSync.${key}`, values);
  // Outlives the change between the two views, since the component stays mounted. Opening the file
  // tab unmounts it, and the words are gone.
  const [words, setWords] = useState('');
  const voices = useVoices() ?? [];
  const [voice, setVoice] = useState<string>();
  useOfferedVoice(voice, setVoice);
  const preview = useSoundPreview();
  const { speech, isSpeaking } = speaker;
  // Also holds for speaking again, which uses the current words and voice and not those stored
  // with the speech.
  const isOff = disabled || isSpeaking || words.trim() === '' || !voice;
  // With `isAnew` false, a finished speech of the same text and voice is taken from the queue if
  // there is one. With true that search is skipped and a new one is generated.
  const speak = (isAnew: boolean) => voice && void speaker.speak(words, voice, isAnew);

  // A length of 0 means that it is unknown, so '--' is shown in place of '0.0s'.
  if (speech) {
    return (
      <div className="speech-field">
        <p>{speech.text}</p>
        <WaveformPlayer audioUrl={speech.url} duration={speech.seconds} label={speech.name} variant="strip" />
        <small>
          {t('tools.video.duration', { duration: speech.seconds ? `${speech.seconds.toFixed(1)}s` : '--' })}
          {' · '}
          {text('voice', { voice: voices.find(({ id }) => id === voice)?.name ?? voice ?? '' })}
        </small>
        <footer>
          <Button disabled={isOff} onClick={() => speak(true)}>
            {text(isSpeaking ? 'speaking' : 'speakAgain')}
          </Button>
          <Button disabled={disabled || isSpeaking} onClick={speaker.forget}>
            {text('editText')}
          </Button>
        </footer>
      </div>
    );
  }
  return (
    <div className="speech-field">
      <TextArea
        rows={3}
        aria-label={text('audioFromText')}
        placeholder={text('textPlaceholder')}
        value={words}
        disabled={disabled}
        onChange={({ target }) => setWords(target.value)}
      />
      <VoiceSelect
        label={text('voice', { voice: '' }).trim()}
        voices={voices}
        value={voice}
        onChange={setVoice}
        preview={preview}
        disabled={disabled}
      />
      <Button disabled={isOff} onClick={() => speak(false)}>
        {text(isSpeaking ? 'speaking' : 'speak')}
      </Button>
    </div>
  );
}
