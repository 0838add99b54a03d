import { Setting } from '../fields';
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
export function SliderSetting({ label, value, min, max, step = 1, format, onChange }: SliderSettingProps) {
  return (
    <Setting label={label}>
      <div className="slider-setting">
        <input
          type="range"
          min={min}
          max={max}
          step={step}
          value={value}
          aria-label={label}
          aria-valuetext={format(value)}
          onChange={({ target }) => onChange(Number(target.value))}
        />
        <output>{format(value)}</output>
        <small>{format(min)}</small>
        <small>{format(max)}</small>
      </div>
    </Setting>
  );
}
