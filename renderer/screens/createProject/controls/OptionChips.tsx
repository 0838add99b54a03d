/*
 * Provides two groups of chips with a shared look: one for a single choice, one for several.
 * Neither keeps the selection itself; both draw it from `value` and report a click through
 * `onChange`, so the parent must pass the new value back for a chip to change.
 */
import { Check, Plus } from 'lucide-react';
import { RadioGroup } from 'radix-ui';
import type { ReactNode } from 'react';
import { FieldGroup, joinClassNames } from '../../../widgets';
import './OptionChips.css';

interface OptionsProps<Id> {
  label: string;
  hint?: ReactNode;
  options: readonly Id[];
  labelOf?: (id: Id) => ReactNode;
}

const chipClass = (isSelected: boolean) =>
  joinClassNames('create-project-platform-chip', isSelected && 'create-project-platform-chip--selected');

/** One of a few options. Without `labelOf` an id is its own label. */
export function OptionChips<Id extends string | number>({
  label,
  hint,
  options,
  labelOf = String,
  value,
  onChange,
}: OptionsProps<Id> & { value: Id | undefined; onChange: (id: Id) => void }) {
  // The radio group works with strings, so ids are converted for it, while `onChange` gets the
  // original id and a number stays a number. `null` means nothing is chosen yet but keeps the
  // group controlled, which `undefined` would not. Because the click is what reports, choosing the
  // selected chip again also calls `onChange`.
  return (
    <FieldGroup label={label} hint={hint}>
      <RadioGroup.Root
        className="create-project-chips"
        aria-label={label}
        value={value === undefined ? null : String(value)}
      >
        {options.map((id) => (
          <RadioGroup.Item
            key={id}
            value={String(id)}
            className={chipClass(id === value)}
            onClick={() => onChange(id)}
          >
            {labelOf(id)}
          </RadioGroup.Item>
        ))}
      </RadioGroup.Root>
    </FieldGroup>
  );
}

/** Any number of options, in the order in which they were switched on. */
export function ToggleChips<Id extends string>({
  label,
  hint,
  options,
  labelOf = String,
  value,
  onChange,
}: OptionsProps<Id> & { value: readonly string[]; onChange: (ids: string[]) => void }) {
  // Builds a new array and leaves `value` untouched. With 'a', 'b' switched on, toggling 'a'
  // leaves 'b', and toggling it again gives 'b', 'a'.
  const toggle = (id: Id) =>
    onChange(value.includes(id) ? value.filter((other) => other !== id) : [...value, id]);
  return (
    <FieldGroup label={label} hint={hint}>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset has a frame and a legend of its own */}
      <div role="group" className="create-project-chips" aria-label={label}>
        {options.map((id) => (
          <button
            key={id}
            type="button"
            aria-pressed={value.includes(id)}
            className={chipClass(value.includes(id))}
            onClick={() => toggle(id)}
          >
            {value.includes(id) ? <Check size={14} /> : <Plus size={14} />}
            {labelOf(id)}
          </button>
        ))}
      </div>
    </FieldGroup>
  );
}
