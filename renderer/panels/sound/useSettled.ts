import { useEffect, useState } from 'react';

/** Search for what is typed when the typing pauses, not with every key. */
const SFX_MATCH_DEBOUNCE_MS = 300;

/** The text as it was when its typing paused last, without the spaces around it. */
export function useSettled(text: string): string {
  const wanted = text.trim();
  const [settled, setSettled] = useState(wanted);
  useEffect(() => {
    const pause = setTimeout(() => setSettled(wanted), SFX_MATCH_DEBOUNCE_MS);
    return () => clearTimeout(pause);
  }, [wanted]);
  return settled;
}
