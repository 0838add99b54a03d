import {
  autocompletion,
  closeBrackets,
  closeBracketsKeymap,
  completionKeymap,
} from '@codemirror/autocomplete';
import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands';
import { bracketMatching, foldGutter, foldKeymap, indentOnInput } from '@codemirror/language';
import { Compartment, EditorState, Transaction } from '@codemirror/state';
import { oneDark } from '@codemirror/theme-one-dark';
import { EditorView, highlightActiveLineGutter, keymap, lineNumbers } from '@codemirror/view';
import { useEffect, useRef } from 'react';
import { codeEditorLanguageSupport } from './codeEditorLanguageSupport';
import './CodeEditor.css';

interface CodeEditorProps {
  value: string;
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
  const editor = useRef<EditorView>(undefined);
  const settings = useRef(new Compartment()).current;
  const latest = useRef({ value, onChange });
  latest.current = { value, onChange };

  useEffect(() => {
    const view = new EditorView({
      parent: place.current!,
      doc: latest.current.value,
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
        EditorView.lineWrapping,
        oneDark,
        // Files keep their line ends.
        latest.current.value.includes('\r\n') ? EditorState.lineSeparator.of('\r\n') : [],
        settings.of([]),
        EditorView.updateListener.of(({ docChanged, transactions, state }) => {
          const isOwn = transactions.some((change) => change.annotation(Transaction.remote));
          if (docChanged && !isOwn) latest.current.onChange(state.sliceDoc());
        }),
      ],
    });
    editor.current = view;
    return () => view.destroy();
  }, [settings]);

  useEffect(() => {
    const chosen = [codeEditorLanguageSupport(filePath), EditorState.readOnly.of(readOnly)];
    editor.current?.dispatch({ effects: settings.reconfigure(chosen) });
  }, [filePath, readOnly, settings]);

  useEffect(() => {
    const view = editor.current!;
    if (view.state.sliceDoc() === value) return;
    view.dispatch({
      changes: { from: 0, to: view.state.doc.length, insert: value },
      annotations: [Transaction.remote.of(true), Transaction.addToHistory.of(false)],
    });
  }, [value]);

  return <div ref={place} className="code-editor" />;
}
