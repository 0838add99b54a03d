import { Check } from 'lucide-react';
import { Checkbox as RadixCheckbox, Switch as RadixSwitch } from 'radix-ui';
import type { InputHTMLAttributes, ReactNode, Ref, TextareaHTMLAttributes } from 'react';
import { joinClassNames } from './joinClassNames';
import './Field.css';

/** A labelled control with its hint and its error. */
export function Field(props: { label: ReactNode; hint?: ReactNode; error?: ReactNode; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
    <label className="tl-field">
      <span className="tl-field__label">{props.label}</span>
      {props.children}
      {props.error ? (
        <FieldError>{props.error}</FieldError>
      ) : (
        props.hint && <span className="tl-field__hint">{props.hint}</span>
      )}
    </label>
  );
}

/** What is wrong with a field, a file or a form. */
export function FieldError({ children }: { children: ReactNode }) {
  return (
    children && (
      <span className="tl-field__error" role="alert">
        {children}
      </span>
    )
  );
}

/** The same around what no label can hold, such as a list or a group of buttons, which has its own name. */
export function FieldGroup(props: { label: string; hint?: ReactNode; title?: string; children: ReactNode }) {
  return (
    <div className="tl-field" title={props.title}>
      <span className="tl-field__label">{props.label}</span>
      {props.children}
      {props.hint && <span className="tl-field__hint">{props.hint}</span>}
    </div>
  );
}

export type InputProps = InputHTMLAttributes<HTMLInputElement> & { ref?: Ref<HTMLInputElement> };

export function Input(props: InputProps) {
  return <input type="text" {...props} className={joinClassNames('tl-input', props.className)} />;
}

export function TextArea(
  props: TextareaHTMLAttributes<HTMLTextAreaElement> & { ref?: Ref<HTMLTextAreaElement> },
) {
  return <textarea {...props} className={joinClassNames('tl-input', props.className)} />;
}

interface ToggleProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  label: string;
  disabled?: boolean;
}

/** `label` is its name for assistive technology; the visible text stands beside it. */
export function Switch({
  checked,
  onChange,
  label,
  disabled,
  size = 'default',
}: ToggleProps & { size?: 'default' | 'sm' }) {
  return (
    <RadixSwitch.Root
      className="tl-switch"
      data-slot="switch"
      data-size={size}
      checked={checked}
      onCheckedChange={onChange}
      disabled={disabled}
      aria-label={label}
    >
      <RadixSwitch.Thumb className="tl-switch__thumb" />
    </RadixSwitch.Root>
  );
}

export function Checkbox({ checked, onChange, label, disabled }: ToggleProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
    <label className="tl-checkbox">
      <RadixCheckbox.Root
        className="tl-checkbox__box"
        checked={checked}
        onCheckedChange={(state) => onChange(state === true)}
        disabled={disabled}
      >
        <RadixCheckbox.Indicator>
          <Check size={12} strokeWidth={3} />
        </RadixCheckbox.Indicator>
      </RadixCheckbox.Root>
      <span>{label}</span>
    </label>
  );
}
