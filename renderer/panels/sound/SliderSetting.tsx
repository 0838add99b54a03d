/*
 * Joins a labelled form line to a slider and writes the current value and both bounds beneath it.
 * It holds no value itself, so a drag shows only once the owner passes the changed `value` back.
 */
import { Setting } from '../fields';
import { TrackSlider } from '../frame/TrackSlider';
import './sound.css';

interface SliderSettingProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step?: number;
  /** How a value is written. */
  format(value: number): string;
  onChange(value: number): void;
}

/** A line of a form with a value that is dragged. */
export function SliderSetting({ label, value, min, max, step, format, onChange }: SliderSettingProps) {
  // `format` also writes `min` and `max`, so it must handle the bounds: with 0.2 and two decimals
  // the lower end reads "0.20x".
  return (
    <Setting label={label}>
      <div className="slider-setting">
        <TrackSlider
          label={label}
          value={value}
          min={min}
          max={max}
          step={step}
          text={format(value)}
          onChange={onChange}
        />
        <output>{format(value)}</output>
        <small>{format(min)}</small>
        <small>{format(max)}</small>
      </div>
    </Setting>
  );
}
