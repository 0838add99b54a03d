/*
 * Shows a button with the label of the chosen option and, when opened, a popover with the options
 * under the names of their groups. Headings and options are flattened into one array of rows, and
 * the marked position, the ids of the drawn options and the scrolling all count in that array.
 * Keys move the mark in the open list or spell the start of a label; Enter or a click reports the
 * value through `onChange` and closes the list.
 */
import { Check, ChevronDown } from 'lucide-react';
import { Popover } from 'radix-ui';
import { type KeyboardEvent, useId, useRef, useState } from 'react';
import { RowsInSight } from './RowsInSight';
import type { SelectOption, SelectProps } from './Select';

/**
 * Handed to RowsInSight as the usual height of a row; a long list starts from this estimate and
 * measures the rows it draws.
 */
const ROW_HEIGHT = 30;
/** Letters typed without a longer pause are one word. */
const WORD_MS = 800;

/**
 * Options and headings are told apart by whether 'value' is in the row.
 */
type Row<Value extends string> = SelectOption<Value> | { heading: string };

/** A select for hundreds of options and more, of which only those in sight are drawn. */
export function LongSelect<Value extends string>(
  props: SelectProps<Value> & { groups: readonly [name: string | undefined, SelectOption<Value>[]][] },
) {
  const { value, options, groups, onChange, label, placeholder, disabled } = props;
  const [isOpen, setIsOpen] = useState(false);
  // A position in `rows`, headings included, or -1 for none.
  const [marked, setMarked] = useState(-1);
  // The letters typed so far and the time of the last one. A time of 0 lies so far back that no
  // word is going on.
  const word = useRef({ text: '', at: 0 });
  const listId = useId();
  const rows = groups.flatMap(([heading, ofGroup]): Row<Value>[] =>
    heading === undefined ? ofGroup : [{ heading }, ...ofGroup],
  );
  // Also answers for positions beyond either end, where the row is undefined.
  const canChoose = (row: Row<Value> | undefined) => row !== undefined && 'value' in row && !row.disabled;

  // Runs on opening and on closing through the popover. The mark goes back to the current value,
  // or to -1 if no row has it, and a half-typed word is dropped.
  function open(next: boolean) {
    setIsOpen(next);
    word.current.at = 0;
    setMarked(rows.findIndex((row) => 'value' in row && row.value === value));
  }

  function choose(row: Row<Value> | undefined) {
    if (!row || !('value' in row) || row.disabled) return;
    onChange(row.value);
    setIsOpen(false);
  }

  // Looks from `from` onwards, that place included, for a row that can be chosen. With a heading
  // at 5 and a disabled option at 4, ArrowUp from 6 starts at 5 and lands on 3. If the rows run
  // out first, the mark stays where it was.
  function move(from: number, step: number) {
    let next = from;
    while (next >= 0 && next < rows.length && !canChoose(rows[next])) next += step;
    if (canChoose(rows[next])) setMarked(next);
  }

  const isInWord = () => Date.now() - word.current.at < WORD_MS;

  function findWord(letter: string) {
    // A letter within 800 ms of the last extends the word, a later one begins a new one: "v" and
    // then "o" looks for "vo". The search starts at the top each time, whatever is marked.
    const text = (isInWord() ? word.current.text : '') + letter.toLowerCase();
    word.current = { text, at: Date.now() };
    const found = rows.findIndex(
      (row) => 'value' in row && !row.disabled && row.label.toLowerCase().startsWith(text),
    );
    if (found >= 0) setMarked(found);
  }

  // A space belongs to the word while one is being typed, so "voice 4711" can be spelled;
  // otherwise it chooses like Enter. Names of other keys, such as Escape or Tab, are longer than
  // one character and pass through untouched to the popover.
  function steer(event: KeyboardEvent) {
    const { key, ctrlKey, metaKey, altKey } = event;
    if (ctrlKey || metaKey || altKey) return;
    if (key === 'ArrowDown') move(marked + 1, 1);
    else if (key === 'ArrowUp') move(marked - 1, -1);
    else if (key === 'Home') move(0, 1);
    else if (key === 'End') move(rows.length - 1, -1);
    else if (key === 'Enter' || (key === ' ' && !isInWord())) choose(rows[marked]);
    else if (key.length === 1) findWord(key);
    else return;
    event.preventDefault();
  }

  return (
    <Popover.Root open={isOpen} onOpenChange={open}>
      <Popover.Trigger
        className="tl-select__trigger"
        role="combobox"
        aria-label={label}
        aria-controls={listId}
        disabled={disabled}
        onKeyDown={(event) => {
          // Enter and space are left to the button itself, whose click opens the popover.
          if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
          event.preventDefault();
          open(true);
        }}
      >
        <span>{options.find((option) => option.value === value)?.label ?? placeholder}</span>
        <ChevronDown size={14} />
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content className="tl-menu tl-long-select" align="start" sideOffset={4} collisionPadding={8}>
          <div
            id={listId}
            role="listbox"
            aria-label={label}
            aria-activedescendant={marked >= 0 ? `${listId}-${marked}` : undefined}
            tabIndex={0}
            onKeyDown={steer}
          >
            <RowsInSight
              rows={rows}
              keyOf={(row) => ('value' in row ? `option ${row.value}` : `group ${row.heading}`)}
              height={ROW_HEIGHT}
              active={marked}
            >
              {(row, position) =>
                'value' in row ? (
                  // biome-ignore lint/a11y/useKeyWithClickEvents: the list has the keys
                  // biome-ignore lint/a11y/useFocusableInteractive: the focus stays on the list
                  <div
                    id={`${listId}-${position}`}
                    role="option"
                    aria-selected={row.value === value}
                    className="tl-menu__item"
                    data-highlighted={position === marked || undefined}
                    data-disabled={row.disabled || undefined}
                    onPointerMove={() => canChoose(row) && setMarked(position)}
                    onClick={() => choose(row)}
                  >
                    <span>{row.label}</span>
                    {row.hint}
                    {row.value === value && <Check size={16} className="tl-menu__tick" />}
                  </div>
                ) : (
                  <div className="tl-menu__label">{row.heading}</div>
                )
              }
            </RowsInSight>
          </div>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
