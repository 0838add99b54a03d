/*
 * Renders a labelled set of radio buttons whose choice is held by the parent: a click only reports
 * the value, and the mark moves when `value` changes.
 */
import { useId } from 'react';

interface RadioGroupProps<Value extends string> {
  label: string;
  value: Value;
  options: readonly { value: Value; label: string }[];
  onChange: (value: Value) => void;
}

export function RadioGroup<Value extends string>(props: RadioGroupProps<Value>) {
  // Inputs with the same name form one group in the browser, so each instance needs its own.
  const name = useId();
  return (
    <fieldset className="radio-group">
      <legend className="tl-field__label">{props.label}</legend>
      {props.options.map(({ value, label }) => (
        <label key={value}>
          <input
            type="radio"
            name={name}
            checked={value === props.value}
            onChange={() => props.onChange(value)}
          />
          {label}
        </label>
      ))}
    </fieldset>
  );
}
