import { Check, Plus } from 'lucide-react';
import { RadioGroup } from 'radix-ui';
import { type ReactNode, useId } from 'react';
import { joinClassNames } from '../../../widgets';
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
  const labelId = useId();
  return (
    <div className="tl-field">
      <span id={labelId} className="tl-field__label">
        {label}
      </span>
      <RadioGroup.Root
        className="create-project-chips"
        aria-labelledby={labelId}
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
      {hint && <span className="tl-field__hint">{hint}</span>}
    </div>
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
  const labelId = useId();
  const toggle = (id: Id) =>
    onChange(value.includes(id) ? value.filter((other) => other !== id) : [...value, id]);
  return (
    <div className="tl-field">
      <span id={labelId} className="tl-field__label">
        {label}
      </span>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be named by a text outside it */}
      <div role="group" className="create-project-chips" aria-labelledby={labelId}>
        {options.map((id) => (
          <button
            key={id}
            type="button"
            aria-pressed={value.includes(id)}
            className={chipClass(value.includes(id))}
            onClick={() => toggle(id)}
          >
            {value.includes(id) ? <Check size={13} /> : <Plus size={13} />}
            {labelOf(id)}
          </button>
        ))}
      </div>
      {hint && <span className="tl-field__hint">{hint}</span>}
    </div>
  );
}
