/*
 * Draws a group of cards of which at most one is chosen, and reports clicks to the caller. It
 * keeps no choice of its own: the chosen card is the one whose id equals `value`, so a click shows
 * once the caller passes the new value back.
 */
import type { LucideIcon } from 'lucide-react';
import { RadioGroup } from 'radix-ui';
import { joinClassNames } from '../../../widgets';
import './RadioCards.css';

interface Card<Id> {
  id: Id;
  label: string;
  text?: string;
  icon: LucideIcon;
  className?: string;
}

interface RadioCardsProps<Id extends string> {
  label: string;
  cards: Card<Id>[];
  /**
   * Undefined leaves no card chosen. It reaches Radix as null, because undefined would make the
   * group keep a choice of its own.
   */
  value: Id | undefined;
  /** Also for the card that is chosen already. */
  onChoose: (id: Id) => void;
}

/**
 * Cards appear one after another: the third, at index 2, starts its animation after 80 ms.
 */
export function RadioCards<Id extends string>({ label, cards, value, onChoose }: RadioCardsProps<Id>) {
  return (
    <RadioGroup.Root className="create-project-cards" aria-label={label} value={value ?? null}>
      {cards.map(({ id, icon: Icon, ...card }, at) => (
        <RadioGroup.Item
          key={id}
          value={id}
          className={joinClassNames(
            'create-project-type-card',
            id === value && 'create-project-type-card--selected',
            card.className,
          )}
          style={{ animationDelay: `${at * 40}ms` }}
          onClick={() => onChoose(id)}
        >
          <span className="create-project-type-card__icon">
            <Icon size={18} strokeWidth={1.6} />
          </span>
          <span className="create-project-type-card__words">
            <span className="create-project-type-card__label">{card.label}</span>
            {card.text && <span className="create-project-type-card__text">{card.text}</span>}
          </span>
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  );
}
