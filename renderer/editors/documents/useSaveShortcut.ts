import { useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { hearTyping } from './untoldTyping';

/** Ctrl+S, or Cmd+S, anywhere in the window; the browser's own meaning never shows. */
export function useSaveShortcut(save: () => void): void {
  const latest = useRef(save);
  latest.current = save;
  useEffect(() => {
    const listen = (event: KeyboardEvent) => {
      if (!(event.metaKey || event.ctrlKey) || event.key.toLowerCase() !== 's') return;
      event.preventDefault();
      // With the last letter there may be something to save.
      flushSync(hearTyping);
      latest.current();
    };
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, []);
}
