/*
 * Shows a set of options as a radio group of picture cards, for any union of string values. It
 * holds no state: the caller passes the current value, hears of a pick through onChange and must
 * pass the new value back before the tick moves.
 */
import { Check } from 'lucide-react';
import { RadioGroup } from 'radix-ui';
import type { ReactNode } from 'react';
import '../ChoiceCard.css';
import './ChoiceCards.css';

interface ChoiceCardsProps<Value extends string> {
  label: string;
  value: Value | undefined;
  /** Also for the choice that holds already. */
  onChange: (value: Value) => void;
  /**
   * The value doubles as the React key, so no two choices may share one.
   */
  choices: readonly { value: Value; picture: ReactNode; label: string; hint?: string }[];
}

/** A choice among a few things that are better seen than read. */
export function ChoiceCards<Value extends string>({
  label,
  value,
  onChange,
  choices,
}: ChoiceCardsProps<Value>) {
  // Radix takes an undefined value to mean that it should keep the state itself, so no choice is
  // passed as an empty string. Picks are heard through onClick because onValueChange stays silent
  // for the card that is already chosen.
  return (
    <RadioGroup.Root className="choice-cards" aria-label={label} value={value ?? ''}>
      {choices.map((choice) => (
        <RadioGroup.Item
          key={choice.value}
          value={choice.value}
          className="settings-choice choice-cards__card"
          onClick={() => onChange(choice.value)}
        >
          {choice.picture}
          <span className="choice-cards__label">
            {choice.label}
            {choice.hint && <small>{choice.hint}</small>}
          </span>
          <RadioGroup.Indicator className="settings-choice__tick">
            <Check size={12} strokeWidth={3} />
          </RadioGroup.Indicator>
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  );
}
