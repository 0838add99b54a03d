/*
 * Joins a `Field` with its `Input` and passes unnamed props on to the input.
 */
import type { ReactNode } from 'react';
import { Field, Input, type InputProps } from './Field';

/**
 * `onChange` is left out and declared anew, because here it takes the text, not the event.
 */
interface TextFieldProps extends Omit<InputProps, 'onChange'> {
  label: ReactNode;
  hint?: ReactNode;
  error?: ReactNode;
  value: string;
  onChange: (text: string) => void;
}

/** A labelled line of text. */
export function TextField({ label, hint, error, onChange, ...input }: TextFieldProps) {
  return (
    <Field label={label} hint={hint} error={error}>
      <Input {...input} onChange={(event) => onChange(event.target.value)} />
    </Field>
  );
}
