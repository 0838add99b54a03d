/*
 * Draws the button that shows a square while its sound plays and a triangle otherwise, and the
 * bars beside a name; neither starts a sound, which is left to the caller's onClick.
 */
import { Play, Square } from 'lucide-react';
import { IconButton } from '../../../widgets';

interface ListenButtonProps {
  label: string;
  isPlaying: boolean;
  disabled?: boolean;
  onClick: () => void;
}

export function ListenButton({ isPlaying, ...rest }: ListenButtonProps) {
  return (
    <IconButton isOneOfMany {...rest}>
      {isPlaying ? <Square size={16} /> : <Play size={16} />}
    </IconButton>
  );
}

/** Move beside the name of what is being heard. */
export function LevelBars() {
  return (
    <span className="level-bars" aria-hidden>
      <i />
      <i />
      <i />
      <i />
    </span>
  );
}
