/*
 * Sets up a CodeMirror editor for source text and joins it to React through useTextView. The
 * extensions that do not depend on props are built once for the module, while the language, the
 * read-only state and the label go in as settings, which can be swapped in a living editor. Text
 * comes in as value and goes back out through onChange.
 */
import {
  autocompletion,
  closeBrackets,
  closeBracketsKeymap,
  completionKeymap,
} from '@codemirror/autocomplete';
import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands';
import { bracketMatching, foldGutter, foldKeymap, indentOnInput } from '@codemirror/language';
import { EditorState } from '@codemirror/state';
import { oneDark } from '@codemirror/theme-one-dark';
import { EditorView, highlightActiveLineGutter, keymap, lineNumbers } from '@codemirror/view';
import { useMemo } from 'react';
import { useTranslation } from '../../language';
import { useTextView } from '../documents/useTextView';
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

/**
 * Where two bindings share a key, the earlier is tried first: Backspace inside an empty pair of
 * brackets reaches closeBracketsKeymap before the plain delete of defaultKeymap.
 */
const KEYS = [
  ...closeBracketsKeymap,
  ...defaultKeymap,
  ...historyKeymap,
  ...foldKeymap,
  ...completionKeymap,
  indentWithTab,
];

const EXTENSIONS = [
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
];

/** Source text with line numbers, folding and colours. */
export default function CodeEditor({ value, onChange, filePath, readOnly = false }: CodeEditorProps) {
  const { t } = useTranslation();
  // Memoised because useTextView reconfigures the editor for each new settings value; a fresh
  // array would do so on every render.
  const settings = useMemo(
    () => [
      codeEditorLanguageSupport(filePath),
      EditorState.readOnly.of(readOnly),
      EditorView.contentAttributes.of({ 'aria-label': filePath || t('fileEditor.markdown.text') }),
    ],
    [filePath, readOnly, t],
  );
  const { place } = useTextView({ text: value, onChange, extensions: EXTENSIONS, settings });
  return <div ref={place} className="code-editor" />;
}
