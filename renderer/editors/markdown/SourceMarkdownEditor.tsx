/*
 * Shows the Markdown source in a CodeMirror view that `useTextView` ties to `content` and
 * `onChange`. What stays the same for each editor is in `EXTENSIONS`, while the label and the
 * read-only state are passed separately as `settings`. The handle reads and writes through the
 * `editor` ref.
 */
import { defaultKeymap, history, historyKeymap } from '@codemirror/commands';
import { EditorState } from '@codemirror/state';
import { EditorView, keymap } from '@codemirror/view';
import { useEffect, useImperativeHandle, useMemo } from 'react';
import { useTranslation } from '../../language';
import { joinClassNames } from '../../widgets';
import { useTextView } from '../documents/useTextView';
import { codeBlockTheme } from './codeBlockTheme';
import type { MarkdownEditorProps } from './MarkdownEditor';

/**
 * Made once for the module, so each render passes the same array.
 */
const EXTENSIONS = [history(), keymap.of([...defaultKeymap, ...historyKeymap]), codeBlockTheme];

/** Markdown as it is, without line numbers or colours. */
export default function SourceMarkdownEditor({
  content,
  onChange,
  readOnly = false,
  contentClassName,
  ref,
}: MarkdownEditorProps) {
  const { t } = useTranslation();
  // Made anew only when the read-only state or the language function changes, not at each letter
  // typed.
  const settings = useMemo(() => {
    const label = EditorView.contentAttributes.of({ 'aria-label': t('fileEditor.markdown.source') });
    return [label, EditorState.readOnly.of(readOnly)];
  }, [readOnly, t]);
  const { place, editor } = useTextView({ text: content, onChange, extensions: EXTENSIONS, settings });

  // What is added before the user has chosen a place comes to stand behind the text.
  useEffect(() => {
    const view = editor.current?.view;
    // With a text of 12 characters the caret goes to 12, behind the last one.
    view?.dispatch({ selection: { anchor: view.state.doc.length } });
  }, [editor]);

  useImperativeHandle(
    ref,
    () => ({
      getMarkdown: () => editor.current?.getText() ?? '',
      setMarkdown: (markdown) => editor.current?.setText(markdown),
      insertMarkdown(markdown) {
        const view = editor.current?.view;
        // Replaces what is selected; with a bare caret the text is put in there.
        view?.dispatch(view.state.replaceSelection(markdown));
        editor.current?.getText();
      },
    }),
    [editor],
  );
  return <div ref={place} className={joinClassNames('md-editor__source', contentClassName)} />;
}
