/*
 * Shows a labelled text area on top of a `Prompt`, which owns the words: the field displays
 * `typed` and sends each edit to `change`. The label's sign comes from the same object, so both
 * must belong to one prompt.
 */
import type { ReactNode } from 'react';
import { TextArea } from '../../widgets';
import { FormLabel, type Prompt } from '../fields';
import './sound.css';

interface TypedTextProps {
  label: string;
  text: Prompt;
  placeholder: string;
  rows?: number;
  isRequired?: boolean;
  /** Under the field. */
  children?: ReactNode;
}

/** Words that are spoken, sung or heard, with the sign of their save. */
export function TypedText({ label, text, placeholder, rows = 4, isRequired, children }: TypedTextProps) {
  return (
    <section>
      <FormLabel isRequired={isRequired} sign={text.sign}>
        {label}
      </FormLabel>
      <TextArea
        className="typed-text"
        rows={rows}
        value={text.typed}
        placeholder={placeholder}
        aria-label={label}
        onChange={({ target }) => text.change(target.value)}
      />
      {children}
    </section>
  );
}
