import { type RefObject, useEffect, useRef } from 'react';
import { isOnTop } from '../isOnTop';

/** Space and K play and pause, as in every editing room. They belong to what is on top: a dialog keeps them from the page under it. */
export function usePlayKeys(isOn: boolean, frame: RefObject<HTMLElement | null>, toggle: () => void): void {
  const latest = useRef(toggle);
  latest.current = toggle;
  useEffect(() => {
    if (!isOn) return;
    const press = (event: KeyboardEvent) => {
      const { key, target, ctrlKey, metaKey, altKey } = event;
      if ((key !== ' ' && key.toLowerCase() !== 'k') || ctrlKey || metaKey || altKey) return;
      if (event.defaultPrevented) return;
      const isElsewhere =
        target instanceof HTMLElement &&
        (target.isContentEditable ||
          target.matches('textarea, select, input:not([type="range"])') ||
          // Space presses the button that has the focus. That of the open page has nothing left to do.
          (key === ' ' && target.matches('button:not([aria-current="page"]), a, [role="menuitem"]')));
      if (isElsewhere || !isOnTop(frame.current)) return;
      event.preventDefault();
      latest.current();
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, [isOn, frame]);
}
