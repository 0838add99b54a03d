/*
 * Lets the user pick one of a list of options, which are first gathered by group. A short list is
 * drawn here with the Radix select, a long one goes to `LongSelect` with the same props and the
 * finished groups. The choice belongs to the caller: it comes in as `value` and a new one goes out
 * through `onChange`.
 */
import { Check, ChevronDown } from 'lucide-react';
import { Select as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { groupBy } from '../../common/lists';
import { LongSelect } from './LongSelect';
import './Field.css';
import './Menu.css';

export interface SelectOption<Value extends string> {
  /**
   * Also the React key of the row, so two options of one group must not share it.
   */
  value: Value;
  label: string;
  hint?: ReactNode;
  disabled?: boolean;
  /** Options with the same group stand together under its name. */
  group?: string;
}

export interface SelectProps<Value extends string> {
  /**
   * `undefined` means nothing is chosen and brings up the placeholder, while an empty string can
   * be a real choice.
   */
  value: Value | undefined;
  options: readonly SelectOption<Value>[];
  onChange: (value: Value) => void;
  label: string;
  placeholder?: string;
  disabled?: boolean;
}

/** More cost the kit a noticeable time, even while the list is closed. */
const MANY = 200;

// The list gives the empty value a meaning of its own, so it travels under another name.
const EMPTY = '\u0000';

export function Select<Value extends string>(props: SelectProps<Value>) {
  const groups = [...groupBy(props.options, ({ group }) => group)];
  // 200 options still open here, 201 go to `LongSelect`.
  if (props.options.length > MANY) return <LongSelect {...props} groups={groups} />;
  // Radix reads an empty string as "no choice" and refuses it as an item's value. So '' goes in as
  // `EMPTY`, `undefined` goes in as '', and `onValueChange` turns `EMPTY` back into '' before the
  // caller sees it.
  return (
    <Radix.Root
      value={props.value === '' ? EMPTY : (props.value ?? '')}
      onValueChange={(value) => props.onChange((value === EMPTY ? '' : value) as Value)}
      disabled={props.disabled}
    >
      <Radix.Trigger className="tl-select__trigger" aria-label={props.label}>
        <Radix.Value placeholder={props.placeholder} />
        <Radix.Icon asChild>
          <ChevronDown size={14} />
        </Radix.Icon>
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content className="tl-menu" position="popper" sideOffset={4} collisionPadding={8}>
          <Radix.Viewport>
            {groups.map(([group, options]) => {
              const items = options.map((option) => (
                <Radix.Item
                  key={option.value}
                  value={option.value === '' ? EMPTY : option.value}
                  disabled={option.disabled}
                  className="tl-menu__item"
                >
                  <Radix.ItemText>{option.label}</Radix.ItemText>
                  {option.hint}
                  <Radix.ItemIndicator className="tl-menu__tick">
                    <Check size={16} />
                  </Radix.ItemIndicator>
                </Radix.Item>
              ));
              // Only `undefined` means no group; these options stand in the list without a
              // heading.
              if (group === undefined) return items;
              return (
                <Radix.Group key={group}>
                  <Radix.Label className="tl-menu__label">{group}</Radix.Label>
                  {items}
                </Radix.Group>
              );
            })}
          </Radix.Viewport>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
