import { useEffect, useReducer, useRef, useState } from 'react';
import { useCanvasStore } from '../../stores';
import { useExpiry } from '../../widgets';

const SAVE_AFTER_MS = 500;
const SAVED_SHOWN_MS = 1500;

/** How far a typed text has come. */
export type SaveSign = 'idle' | 'saving' | 'saved' | 'error';

export interface Prompt<Typed = string> {
  typed: Typed;
  change(typed: Typed): void;
  sign: SaveSign;
}

interface PartedPrompt<Typed> {
  stored: string;
  write(stored: string): void;
  split(stored: string): Typed;
  join(typed: Typed): string;
}

/**
 * A stored prompt that is typed in several fields. Every key reaches the node at once: an order, another node or the
 * end of the window never comes too early. The file follows when the user pauses. What stands in the fields stays as it
 * was typed, until somebody else writes the prompt.
 */
export function usePartedPrompt<Typed>({ stored, write, split, join }: PartedPrompt<Typed>): Prompt<Typed> {
  const [sign, follow] = useSaveSign();
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const known = useRef<{ stored: string; typed: Typed; written?: string }>(undefined);
  known.current ??= { stored, typed: split(stored) };
  if (known.current.stored !== stored) {
    const isOwn = known.current.written === stored;
    known.current = isOwn ? { ...known.current, stored } : { stored, typed: split(stored) };
  }
  return {
    typed: known.current.typed,
    sign,
    change(typed) {
      const written = join(typed);
      known.current = { ...known.current!, typed, written };
      draw();
      write(written);
      follow();
    },
  };
}

const asItIs = (text: string) => text;

/** The same for a prompt with one field. */
export function usePrompt(stored: string, write: (stored: string) => void): Prompt {
  return usePartedPrompt({ stored, write, split: asItIs, join: asItIs });
}

function useSaveSign(): [sign: SaveSign, follow: () => void] {
  const [sign, setSign] = useState<SaveSign>('idle');
  useExpiry(sign === 'saved', SAVED_SHOWN_MS, () => setSign('idle'));
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(pause.current), []);
  /** The canvas tries again by itself after a failure. */
  const isDirty = useCanvasStore((canvas) => canvas.isDirty);

  async function save(): Promise<void> {
    const own = pause.current;
    setSign('saving');
    const isSaved = await useCanvasStore.getState().saveCanvas();
    if (own === pause.current) setSign(isSaved ? 'saved' : 'error');
  }
  function follow(): void {
    clearTimeout(pause.current);
    setSign('idle');
    pause.current = setTimeout(() => void save(), SAVE_AFTER_MS);
  }
  return [sign === 'error' && !isDirty ? 'idle' : sign, follow];
}
