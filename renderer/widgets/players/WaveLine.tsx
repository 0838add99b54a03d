import type { MouseEvent } from 'react';

/** How many parts of a sound it tells apart. */
export const WAVE_LINE_BARS = 34;

interface WaveLineProps {
  peaks: readonly number[];
  /** From 0 to 1. */
  played: number;
  onSeek: (ratio: number) => void;
}

/**
 * A small wave that tells the shape of a sound, not how loud it is. Drawn as a path: a hundred surfaces would each be a
 * layer that the browser has to put together for every frame.
 */
export function WaveLine({ peaks, played, onSeek }: WaveLineProps) {
  const loudest = Math.max(0.05, ...peaks);
  const bars = peaks.map((peak, at) => {
    const height = Math.max(1.2, (peak / loudest) * 15);
    return `M${at * 4 + 2} ${(16 - height).toFixed(1)}v${(2 * height).toFixed(1)}`;
  });
  const reached = played > 0 ? Math.floor(played * bars.length) + 1 : 0;
  function seek({ clientX, currentTarget }: MouseEvent) {
    const { left, width } = currentTarget.getBoundingClientRect();
    onSeek(Math.min(1, Math.max(0, (clientX - left) / width)));
  }
  return (
    <svg
      className="waveform-player__wave"
      viewBox={`0 0 ${WAVE_LINE_BARS * 4} 32`}
      preserveAspectRatio="none"
      aria-hidden="true"
      onClick={seek}
    >
      <path d={bars.slice(reached).join('')} />
      {reached > 0 && <path className="waveform-player__played" d={bars.slice(0, reached).join('')} />}
    </svg>
  );
}
