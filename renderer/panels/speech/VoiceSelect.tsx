/*
 * Offers a list of voices to choose from and, next to it, a button that plays and pauses the
 * sample of the chosen one. It keeps no state itself: the parent holds the choice, and the preview
 * object it passes in knows what is playing.
 */
import { Pause, Play } from 'lucide-react';
import type { TtsVoice } from '../../../common/settings';
import { useTranslation } from '../../language';
import { IconButton, Select } from '../../widgets';
import type { SoundPreview } from '../sound/useSoundPreview';
import { useVoiceName } from './voices';
import './speech.css';

interface VoiceSelectProps {
  label: string;
  voices: readonly TtsVoice[];
  /** The id of the chosen one. */
  value: string | undefined;
  onChange(id: string): void;
  /** The first entry, which stands for none. */
  noneLabel?: string;
  preview: SoundPreview;
  disabled?: boolean;
}

/** A choice of voices by category. The chosen one can be heard. */
export function VoiceSelect(props: VoiceSelectProps) {
  const { label, voices, value, onChange, noneLabel, preview, disabled } = props;
  const { t } = useTranslation();
  const nameOf = useVoiceName();
  // Undefined when nothing is chosen or the list lacks the id. The play button is then left out,
  // and an id that is not empty gets an entry of its own, so that the select can still show it.
  const chosen = voices.find(({ id }) => id === value);
  // One voice with a category is enough to put those without one under a heading of their own.
  const hasCategories = voices.some(({ category }) => category);
  const isPlaying = chosen !== undefined && preview.playingId === chosen.id;
  return (
    <div className="voice-select">
      <Select
        label={label}
        disabled={disabled}
        value={value}
        options={[
          ...(noneLabel === undefined ? [] : [{ value: '', label: noneLabel }]),
          // The list may not have come yet.
          ...(value && !chosen ? [{ value, label: nameOf(value) }] : []),
          ...voices.map(({ id, name, category }) => ({
            value: id,
            label: name,
            group: category || (hasCategories ? t('canvas.aiAudio.uncategorized') : undefined),
          })),
        ]}
        onChange={(id) => {
          // The button reaches only the chosen voice, so a sample that still plays for the one
          // before could no longer be paused there.
          preview.stop();
          onChange(id);
        }}
      />
      {chosen?.previewUrl && (
        <IconButton
          label={t('settings.voices.preview')}
          aria-pressed={isPlaying}
          onClick={() => preview.toggle(chosen.id, chosen.previewUrl!)}
        >
          {isPlaying ? <Pause size={16} /> : <Play size={16} />}
        </IconButton>
      )}
    </div>
  );
}
