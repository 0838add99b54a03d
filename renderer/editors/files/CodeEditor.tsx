import {
  autocompletion,
  closeBrackets,
  closeBracketsKeymap,
  completionKeymap,
} from '@codemirror/autocomplete';
import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands';
import { bracketMatching, foldGutter, foldKeymap, indentOnInput } from '@codemirror/language';
import { Compartment, EditorState } from '@codemirror/state';
import { oneDark } from '@codemirror/theme-one-dark';
import { highlightActiveLineGutter, keymap, lineNumbers } from '@codemirror/view';
import { useEffect, useRef } from 'react';
import { createTextView, type TextView } from '../documents/createTextView';
import { codeEditorLanguageSupport } from './codeEditorLanguageSupport';
import './CodeEditor.css';

interface CodeEditorProps {
  value: string;
  /** Hears of typing at its next pause. */
  onChange: (text: string) => void;
  /** Its extension says how the text is highlighted. */
  filePath?: string;
  readOnly?: boolean;
}

const KEYS = [
  ...closeBracketsKeymap,
  ...defaultKeymap,
  ...historyKeymap,
  ...foldKeymap,
  ...completionKeymap,
  indentWithTab,
];

/** Source text with line numbers, folding and colours. */
export default function CodeEditor({ value, onChange, filePath, readOnly = false }: CodeEditorProps) {
  const place = useRef<HTMLDivElement>(null);
  const editor = useRef<TextView>(undefined);
  const settings = useRef(new Compartment()).current;
  const latest = useRef({ value, onChange });
  latest.current = { value, onChange };

  useEffect(() => {
    const made = createTextView({
      parent: place.current!,
      text: latest.current.value,
      extensions: [
        lineNumbers(),
        highlightActiveLineGutter(),
        foldGutter(),
        history(),
        bracketMatching(),
        closeBrackets(),
        autocompletion(),
        indentOnInput(),
        keymap.of(KEYS),
        oneDark,
        settings.of([]),
      ],
      onChange: (text) => latest.current.onChange(text),
    });
    editor.current = made;
    return () => made.destroy();
  }, [settings]);

  useEffect(() => {
    const chosen = [codeEditorLanguageSupport(filePath), EditorState.readOnly.of(readOnly)];
    editor.current?.view.dispatch({ effects: settings.reconfigure(chosen) });
  }, [filePath, readOnly, settings]);

  useEffect(() => editor.current?.setText(value), [value]);

  return <div ref={place} className="code-editor" />;
}
