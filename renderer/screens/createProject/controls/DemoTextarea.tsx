/*
 * A text area that can play a typed-out demo while it is empty and unfocused. Focus stops the demo
 * and brings back the ordinary placeholder, so the two never show together. The text itself
 * belongs to the parent; only the focus is kept here.
 */
import { useState } from 'react';
import { TextArea, TypewriterPlaceholder } from '../../../widgets';
import './DemoTextarea.css';

interface DemoTextareaProps {
  value: string;
  onChange: (text: string) => void;
  placeholder: string;
  /** Plays in place of the placeholder while the field is empty and has no focus. */
  demo?: string;
  rows: number;
  autoFocus?: boolean;
}

export function DemoTextarea({ value, onChange, placeholder, demo, ...rest }: DemoTextareaProps) {
  const [hasFocus, setHasFocus] = useState(false);
  return (
    <span className="create-project-demo">
      <TextArea
        {...rest}
        placeholder={demo && !hasFocus ? undefined : placeholder}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onFocus={() => setHasFocus(true)}
        onBlur={() => setHasFocus(false)}
      />
      {demo && <TypewriterPlaceholder text={demo} active={!value && !hasFocus} />}
    </span>
  );
}
