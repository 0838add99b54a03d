/*
 * Draws a single choice as a horizontal bar on Radix's RadioGroup. The chosen value stays with the
 * caller: a click only reports through onChange, and the bar moves once the new value comes back
 * in.
 */
import { RadioGroup } from 'radix-ui';
import './ChoiceBar.css';

interface ChoiceBarProps<Value extends string> {
  label: string;
  value: Value;
  options: readonly { value: Value; label: string }[];
  onChange: (value: Value) => void;
  disabled?: boolean;
}

/** Two or three choices in one bar, one of them taken. */
export function ChoiceBar<Value extends string>(props: ChoiceBarProps<Value>) {
  // Radix reports a plain string; the cast to Value holds because the items are built from options
  // alone.
  return (
    <RadioGroup.Root
      className="choice-bar"
      orientation="horizontal"
      aria-label={props.label}
      value={props.value}
      disabled={props.disabled}
      onValueChange={(value) => props.onChange(value as Value)}
    >
      {props.options.map(({ value, label }) => (
        <RadioGroup.Item key={value} value={value}>
          {label}
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  );
}
