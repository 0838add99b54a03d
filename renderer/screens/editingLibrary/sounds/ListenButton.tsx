import { Play, Square } from 'lucide-react';

interface ListenButtonProps {
  label: string;
  isPlaying: boolean;
  disabled?: boolean;
  onClick: () => void;
}

/** Hundreds stand on a page, so their names come from the browser and not from a tooltip each. */
export function ListenButton({ label, isPlaying, ...rest }: ListenButtonProps) {
  return (
    <button
      type="button"
      className="tl-button tl-button--quiet tl-button--icon"
      aria-label={label}
      title={label}
      {...rest}
    >
      {isPlaying ? <Square size={16} /> : <Play size={16} />}
    </button>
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
