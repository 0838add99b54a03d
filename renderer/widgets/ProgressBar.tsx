import './ProgressBar.css';

interface ProgressBarProps {
  /** What is being done. */
  label: string;
  /** From 0 to 1. Without it the bar moves by itself: nobody knows how long it takes. */
  share?: number;
}

export function ProgressBar({ label, share }: ProgressBarProps) {
  return (
    <progress
      className="tl-progress"
      aria-label={label}
      max={100}
      {...(share !== undefined && { value: Math.round(share * 100) })}
    />
  );
}
