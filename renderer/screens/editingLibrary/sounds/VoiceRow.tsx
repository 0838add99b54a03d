/*
 * Draws one voice as a list row with a listen button, its name and a button that copies the id. A
 * voice without a previewUrl keeps its row, as its id can still be copied, but its listen button
 * is disabled and a badge says why. The parent decides what plays.
 */
import type { TtsVoice } from '../../../../common/settings';
import { useTranslation } from '../../../language';
import { Badge, CopyText, joinClassNames } from '../../../widgets';
import { LevelBars, ListenButton } from './ListenButton';

interface VoiceRowProps {
  voice: TtsVoice;
  isPlaying: boolean;
  previewFailed: boolean;
  onPlayToggle: (id: string, url: string) => void;
}

export function VoiceRow({ voice, isPlaying, previewFailed, onPlayToggle }: VoiceRowProps) {
  const { t } = useTranslation();
  const { id, name, previewUrl } = voice;
  // Counts only if there is a previewUrl; without one the label says that there is nothing to
  // hear.
  const listenKey = isPlaying ? 'editingLibrary.voices.stop' : 'settings.voices.preview';
  return (
    <li className={joinClassNames('voice-row', isPlaying && 'sound-row--playing')}>
      <ListenButton
        label={t(previewUrl ? listenKey : 'editingLibrary.voices.noPreview')}
        isPlaying={isPlaying}
        disabled={!previewUrl}
        onClick={() => previewUrl && onPlayToggle(id, previewUrl)}
      />
      <span className="sound-row__name">
        <span className="tl-one-line" title={name}>
          {name}
        </span>
        {isPlaying && <LevelBars />}
        {!previewUrl && <Badge>{t('editingLibrary.voices.noPreview')}</Badge>}
        {previewFailed && <Badge tone="danger">{t('assets.sfx.previewFailed')}</Badge>}
      </span>
      <CopyText text={id} label={t('editingLibrary.copyId')} done={t('editingLibrary.voices.copied')} />
    </li>
  );
}
