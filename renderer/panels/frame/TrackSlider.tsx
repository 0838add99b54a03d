/*
 * Draws a native range input whose filled part is styled from CSS. The component keeps no value of
 * its own: it hands each change up as a number and shows what comes back as `value`.
 */
import type { CSSProperties } from 'react';
import { joinClassNames } from '../../widgets';
import './TrackSlider.css';

interface TrackSliderProps {
  label: string;
  value: number;
  min?: number;
  max: number;
  step?: number;
  /** How the value is read out. */
  text?: string;
  disabled?: boolean;
  className?: string;
  onChange(value: number): void;
}

/** A value on a thin line, filled up to it. */
export function TrackSlider(props: TrackSliderProps) {
  const { label, value, min = 0, max, step = 1, text, disabled, className, onChange } = props;
  // From 20 to 120, a value of 45 gives 25 / 100 = 0.25. An empty range gives 0 instead of a
  // division by zero.
  const share = max > min ? (value - min) / (max - min) : 0;
  return (
    <input
      type="range"
      className={joinClassNames('track-slider', className)}
      style={{ '--share': share } as CSSProperties}
      min={min}
      max={max}
      step={step}
      value={value}
      disabled={disabled}
      aria-label={label}
      aria-valuetext={text}
      onChange={({ target }) => onChange(Number(target.value))}
    />
  );
}
