import { Compartment, type Extension } from '@codemirror/state';
import { useEffect, useRef } from 'react';
import { createTextView, type TextView } from './createTextView';

interface TextViewFacts {
  text: string;
  /** Hears of typing at its next pause. */
  onChange: (text: string) => void;
  /** For the whole life of the editor. */
  extensions: Extension;
  /** These may change: a new value takes the place of the one before. */
  settings: Extension;
}

/** An editor of plain text in the element that gets `place`; it follows the page, and the page follows it. */
export function useTextView({ text, onChange, extensions, settings }: TextViewFacts) {
  const place = useRef<HTMLDivElement>(null);
  const editor = useRef<TextView>(undefined);
  const changing = useRef(new Compartment()).current;
  const latest = useRef({ text, onChange, extensions });
  latest.current = { text, onChange, extensions };

  useEffect(() => {
    const made = createTextView({
      parent: place.current!,
      text: latest.current.text,
      extensions: [latest.current.extensions, changing.of([])],
      onChange: (text) => latest.current.onChange(text),
    });
    editor.current = made;
    return () => made.destroy();
  }, [changing]);
  useEffect(() => {
    editor.current?.view.dispatch({ effects: changing.reconfigure(settings) });
  }, [changing, settings]);
  useEffect(() => editor.current?.setText(text), [text]);

  return { place, editor };
}
