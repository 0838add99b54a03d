import { type FocusEvent, type KeyboardEvent, useState } from 'react';

/**
 * For rows that are one stop of the Tab key together: the arrow keys move within them. Each has its name in `data-row`;
 * the element around them takes `keys`.
 */
export function useRowKeys(first = '') {
  const [stop, setStop] = useState(first);
  return {
    stop,
    keys: {
      onKeyDown: move,
      onFocus({ target }: FocusEvent<HTMLElement>) {
        const name = target.closest<HTMLElement>('[data-row]')?.dataset.row;
        if (name) setStop(name);
      },
    },
  };
}

function move(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const row = (event.target as Element).closest<HTMLElement>('[data-row]');
  if (!step || !row) return;
  event.preventDefault();
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-row]')];
  rows[rows.indexOf(row) + step]?.focus();
}
