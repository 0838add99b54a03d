import { defaultKeymap, history, historyKeymap } from '@codemirror/commands';
import { Compartment, EditorState } from '@codemirror/state';
import { EditorView, keymap } from '@codemirror/view';
import { useEffect, useImperativeHandle, useRef } from 'react';
import { useTranslation } from '../../language';
import { joinClassNames } from '../../widgets';
import { createTextView, type TextView } from '../documents/createTextView';
import { codeBlockTheme } from './codeBlockTheme';
import type { MarkdownEditorProps } from './MarkdownEditor';

/** Markdown as it is, without line numbers or colours. */
export default function SourceMarkdownEditor({
  content,
  onChange,
  readOnly = false,
  contentClassName,
  ref,
}: MarkdownEditorProps) {
  const { t } = useTranslation();
  const place = useRef<HTMLDivElement>(null);
  const editor = useRef<TextView>(undefined);
  const settings = useRef(new Compartment()).current;
  const latest = useRef({ content, onChange });
  latest.current = { content, onChange };

  useEffect(() => {
    const made = createTextView({
      parent: place.current!,
      text: latest.current.content,
      extensions: [
        history(),
        keymap.of([...defaultKeymap, ...historyKeymap]),
        codeBlockTheme,
        settings.of([]),
      ],
      onChange: (text) => latest.current.onChange(text),
    });
    // What is added before the user has chosen a place comes to stand behind the text.
    made.view.dispatch({ selection: { anchor: made.view.state.doc.length } });
    editor.current = made;
    return () => made.destroy();
  }, [settings]);
  useEffect(() => {
    const label = EditorView.contentAttributes.of({ 'aria-label': t('fileEditor.markdown.source') });
    const chosen = [label, EditorState.readOnly.of(readOnly)];
    editor.current?.view.dispatch({ effects: settings.reconfigure(chosen) });
  }, [readOnly, settings, t]);
  useEffect(() => editor.current?.setText(content), [content]);

  useImperativeHandle(
    ref,
    () => ({
      getMarkdown: () => editor.current?.getText() ?? '',
      setMarkdown: (markdown) => editor.current?.setText(markdown),
      insertMarkdown(markdown) {
        const view = editor.current?.view;
        view?.dispatch(view.state.replaceSelection(markdown));
        editor.current?.getText();
      },
    }),
    [],
  );
  return <div ref={place} className={joinClassNames('md-editor__source', contentClassName)} />;
}
