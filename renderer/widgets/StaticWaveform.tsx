import './StaticWaveform.css';

/** Percent of the box, left to right. */
export const STATIC_WAVEFORM_BARS = [
  36, 52, 74, 43, 61, 88, 55, 70, 48, 82, 64, 39, 58, 91, 67, 46, 73, 57, 84, 49, 66, 78, 54, 42,
];

/** Stands for a sound in lists, where nobody needs its own wave. */
export function StaticWaveform() {
  return (
    <span className="tl-waveform" aria-hidden>
      {STATIC_WAVEFORM_BARS.map((height, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the bars never change
        <i key={index} style={{ height: `${height}%` }} />
      ))}
    </span>
  );
}
