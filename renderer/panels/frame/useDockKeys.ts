import { type RefObject, useEffect, useRef } from 'react';
import { isEditableTarget } from '../../widgets';

interface DockKeys {
  /** Space, anywhere in the window where it means nothing else. */
  onPlay(): void;
  /** Delete and Backspace, as long as the focus is not elsewhere: on the canvas they mean the node. */
  onDelete?(): void;
}

/** The keys of a timeline. */
export function useDockKeys(dock: RefObject<HTMLElement | null>, keys: DockKeys): void {
  const latest = useRef(keys);
  latest.current = keys;
  useEffect(() => {
    // Whoever has come to a button by keys presses it with Space; after a click the key plays. A key makes any focus a
    // visible one, so it must be asked before.
    let isAtButton = false;
    const arrive = ({ target }: FocusEvent) => {
      isAtButton = (target as HTMLElement).matches('button:focus-visible, [role]:focus-visible');
    };
    const press = (event: KeyboardEvent) => {
      const { target, key, code, repeat } = event;
      if (
        event.defaultPrevented ||
        event.isComposing ||
        !(target instanceof HTMLElement) ||
        isTyping(target)
      ) {
        return;
      }
      const { onPlay, onDelete } = latest.current;
      if ((key === ' ' || code === 'Space') && !(isAtButton && target === document.activeElement)) {
        event.preventDefault();
        if (!repeat) onPlay();
      }
      const isHere = target === document.body || dock.current?.contains(target);
      if ((key === 'Delete' || key === 'Backspace') && isHere && onDelete) {
        event.preventDefault();
        onDelete();
      }
    };
    window.addEventListener('focusin', arrive);
    window.addEventListener('keydown', press);
    return () => {
      window.removeEventListener('focusin', arrive);
      window.removeEventListener('keydown', press);
    };
  }, [dock]);
}

const isTyping = (target: HTMLElement) =>
  (isEditableTarget(target) && !target.matches('[type="range"]')) ||
  target.closest('[role="dialog"], [role="menu"], [role="listbox"]') !== null;
