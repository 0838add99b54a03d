import { useEffect, useRef } from 'react';

/** Who wants the key, the innermost last. */
const waiting: { current: () => void }[] = [];

/** Escape leaves the innermost thing: of all that ask for the key, the one that came last gets it. */
export function useEscape(leave: () => void, isOn = true): void {
  const latest = useRef(leave);
  latest.current = leave;
  useEffect(() => {
    if (!isOn) return;
    if (waiting.length === 0) window.addEventListener('keydown', leaveInnermost);
    waiting.push(latest);
    return () => {
      waiting.splice(waiting.indexOf(latest), 1);
      if (waiting.length === 0) window.removeEventListener('keydown', leaveInnermost);
    };
  }, [isOn]);
}

function leaveInnermost(event: KeyboardEvent): void {
  // Menus and dialogs have taken the key already. It also drops a Chinese word that is being composed.
  if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
  event.preventDefault();
  waiting.at(-1)?.current();
}
