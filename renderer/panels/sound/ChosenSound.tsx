import { X } from 'lucide-react';
import { useEffect } from 'react';
import { nameOfAddress } from '../../../common/paths';
import { useTranslation } from '../../language';
import { Badge, IconButton, sharedAudioPlayer, WaveformPlayer } from '../../widgets';
import './sound.css';

interface ChosenSoundProps {
  url: string;
  /** What it is called; the name of its file when absent. */
  name?: string;
  /** Where it comes from. */
  origin?: string;
  /** It stays, and can be heard. */
  disabled?: boolean;
  onRemove(): void;
}

/** A sound that something is made from. It falls silent when another one takes its place. */
export function ChosenSound(props: ChosenSoundProps) {
  const { url, name = nameOfAddress(url), origin, disabled, onRemove } = props;
  const { t } = useTranslation();
  useEffect(
    () => () => {
      if (sharedAudioPlayer.isPlaying && sharedAudioPlayer.isCurrentUrl(url)) sharedAudioPlayer.pause();
    },
    [url],
  );
  return (
    <div className="chosen-sound">
      <div className="chosen-sound__head">
        <span className="tl-one-line" title={name}>
          {name}
        </span>
        {origin && <Badge>{origin}</Badge>}
        <IconButton label={t('common.remove')} disabled={disabled} onClick={onRemove}>
          <X size={16} />
        </IconButton>
      </div>
      <WaveformPlayer audioUrl={url} variant="strip" />
    </div>
  );
}
