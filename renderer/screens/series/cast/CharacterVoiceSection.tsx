/*
 * Shows the recording of a character as it would be after the next save, and reports each new
 * choice upwards instead of storing it. The draft is held by the editor; this section only lays it
 * over the character for display.
 */
import type { SeriesCharacter } from '../../../../common/series';
import { useTranslation } from '../../../language';
import { ReferenceVoice } from '../../../panels';
import { applyVoiceDraft, type VoiceDraft } from './characterDraft';

interface CharacterVoiceSectionProps {
  character: SeriesCharacter;
  /** Is carried out with the next save. */
  draft: VoiceDraft;
  disabled: boolean;
  /**
   * Receives a chosen recording as it comes from ReferenceVoice, or 'clear' when the user removes
   * the present one.
   */
  onChange: (draft: VoiceDraft) => void;
}

/** The recording from which the character's voice is cloned. */
export function CharacterVoiceSection(props: CharacterVoiceSectionProps) {
  const { character, draft, disabled, onChange } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`shortDrama.characters.${key}`);
  // Address, voice and readiness all come from the character with the draft applied, so the state
  // in the heading agrees with the recording below it even before anything is saved.
  const { url, voiceId, isReady } = applyVoiceDraft(character, draft);
  return (
    <section className="character-editor__group">
      <header>
        <h3>{text('referenceAudio')}</h3>
        <small className="character-editor__state" data-ready={isReady || undefined}>
          {text(`voiceStatus.${isReady ? 'ready' : 'missing'}`)}
        </small>
        <small>{t('canvas.aiVoiceClone.referenceDurationHint')}</small>
      </header>
      <ReferenceVoice
        url={url}
        voiceId={voiceId}
        chooseLabel={text('referenceAudioUpload')}
        disabled={disabled}
        onChoose={onChange}
        onClear={() => onChange('clear')}
      >
        {(isMeasuring) => isMeasuring && <small role="status">{text('referenceAudioImporting')}</small>}
      </ReferenceVoice>
    </section>
  );
}
