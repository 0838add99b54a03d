import { Input } from './Field';
import { useTypedField } from './useTypedField';

interface NumberFieldProps<Basis> {
  label: string;
  value: number;
  min?: number;
  max?: number;
  /** Numbers are rounded to whole ones unless this allows for less. */
  step?: number;
  /** The node's data as they were when the typing began come back with every number: work the change out from them. */
  basis?: Basis;
  /** Gets the number within its limits; an emptied field gives the one from before the typing. */
  onChange(value: number, basis: Basis): void;
  disabled?: boolean;
}

/** A number that can be typed digit by digit: the field shows what is typed until it is left. */
export function NumberField<Basis = undefined>(props: NumberFieldProps<Basis>) {
  const { label, value, min = -Infinity, max = Infinity, step = 1, basis, onChange, disabled } = props;
  const field = useTypedField({
    // What was worked out from other numbers has more places than the field.
    shown: String(Number(value.toFixed(2))),
    basis: { value, basis: basis as Basis },
    onType(text, before) {
      const typed = text.trim() === '' ? Number.NaN : Number(text);
      const number = Number.isInteger(step) ? Math.round(typed) : typed;
      onChange(Number.isFinite(number) ? Math.min(max, Math.max(min, number)) : before.value, before.basis);
    },
  });
  return (
    <Input
      type="number"
      className="number-field"
      aria-label={label}
      min={Number.isFinite(min) ? min : undefined}
      max={Number.isFinite(max) ? max : undefined}
      step={step}
      disabled={disabled}
      {...field}
    />
  );
}
