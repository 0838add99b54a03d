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
    let reached: EventTarget | null = null;
    const arrive = ({ target }: FocusEvent) => {
      const isByKey = (target as HTMLElement).matches('button:focus-visible, [role]:focus-visible');
      reached = isByKey ? target : null;
    };
    const press = (event: KeyboardEvent) => {
      const { target, key, code, repeat, defaultPrevented } = event;
      if (!(target instanceof HTMLElement) || event.isComposing || isTyping(target)) return;
      // The graph widget takes every Space that nobody else has, to pan while it is held.
      const isOfGraph = target === document.body || target.closest('.react-flow') !== null;
      if (defaultPrevented && !isOfGraph) return;
      const { onPlay, onDelete } = latest.current;
      if ((key === ' ' || code === 'Space') && target !== reached) {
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
