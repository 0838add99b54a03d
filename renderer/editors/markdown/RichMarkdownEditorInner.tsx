import type { EditorState } from '@milkdown/kit/prose/state';
import { useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import { joinClassNames, Spinner } from '../../widgets';
import { hearTyping } from '../documents/untoldTyping';
import { createRichMarkdownEditor, type RichMarkdownEditor } from './createRichMarkdownEditor';
import { FormatBar } from './FormatBar';
import type { MarkdownEditorProps } from './MarkdownEditor';
import './RichMarkdownEditorInner.css';

/** How far each text was scrolled when it was last seen. */
const lastPlaces = new Map<string, number>();

/** The formatted editor in its frame. It is built once, with the text of that moment, and follows `content`. */
export default function RichMarkdownEditorInner({
  content,
  onChange,
  readOnly = false,
  toolbarExtra,
  contentClassName,
  folder,
  enableFrontmatter = true,
  textKey = '',
  ref,
}: MarkdownEditorProps) {
  const root = useRef<HTMLDivElement>(null);
  const [editor, setEditor] = useState<RichMarkdownEditor>();
  const [state, setState] = useState<EditorState>();
  const latest = useRef({ content, onChange, readOnly });
  latest.current = { content, onChange, readOnly };

  // biome-ignore lint/correctness/useExhaustiveDependencies: the folder and the header setting are those of the start
  useEffect(() => {
    const making = createRichMarkdownEditor({
      root: root.current!,
      content: latest.current.content,
      folder,
      enableFrontmatter,
      readOnly: latest.current.readOnly,
      onChange: (markdown) => latest.current.onChange(markdown),
      onStateChange: setState,
    });
    let isGone = false;
    void making.then((made) => !isGone && setEditor(made));
    return () => {
      isGone = true;
      void making.then((made) => made.destroy());
    };
  }, []);

  useLayoutEffect(() => {
    const place = lastPlaces.get(textKey);
    if (editor && place) root.current!.scrollTop = place;
  }, [editor, textKey]);
  useEffect(() => editor?.setMarkdown(content), [editor, content]);
  useEffect(() => editor?.setReadOnly(readOnly), [editor, readOnly]);
  useImperativeHandle(
    ref,
    () => ({
      getMarkdown: () => editor?.getMarkdown() ?? '',
      setMarkdown: (markdown) => editor?.setMarkdown(markdown),
      insertMarkdown: (markdown) => editor?.insertMarkdown(markdown),
    }),
    [editor],
  );

  return (
    <div className={joinClassNames('md-editor__inner', contentClassName)}>
      {!readOnly && (
        // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the caret in the text
        <div
          className="md-editor__bar"
          onMouseDown={(event) => event.preventDefault()}
          onPointerDown={hearTyping}
        >
          {editor && state && <FormatBar editor={editor} state={state} />}
          {toolbarExtra && <div className="md-editor__toolbar-extra">{toolbarExtra}</div>}
        </div>
      )}
      {!editor && <Spinner />}
      <div
        ref={root}
        className="md-editor__page"
        onScroll={({ currentTarget }) => textKey && lastPlaces.set(textKey, currentTarget.scrollTop)}
      />
    </div>
  );
}
