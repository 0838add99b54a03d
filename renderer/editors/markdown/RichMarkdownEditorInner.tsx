/*
 * Holds the formatted editor, which is made asynchronously and lives outside React, in a frame
 * with a bar and a scrolling page. One effect builds it on mount and destroys it on unmount; once
 * it is in state, further effects pass `content` and `readOnly` on to it. In the other direction
 * it reports text to `onChange` and its state to `format`, from which the bar is drawn.
 */
import { useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import { joinClassNames, Spinner } from '../../widgets';
import { hearTyping } from '../documents/untoldTyping';
import { createRichMarkdownEditor, type RichMarkdownEditor } from './createRichMarkdownEditor';
import { FormatBar } from './FormatBar';
import { type Format, formatAt, isSameFormat } from './formatAt';
import type { MarkdownEditorProps } from './MarkdownEditor';
import { keepPlace, returnToPlace } from './textPlaces';
import './RichMarkdownEditorInner.css';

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
  const [format, setFormat] = useState<Format>();
  // The editor keeps the callbacks it was built with. Through this ref they reach the `onChange`
  // of the last render, not that of the first.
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
      onStateChange(state) {
        const format = formatAt(state);
        // Returning the object already shown lets React skip the render, so moving the caret
        // within text of one format costs little.
        setFormat((shown) => (shown && isSameFormat(shown, format) ? shown : format));
      },
    });
    // The component can be gone before the editor is made. The flag then keeps it out of state,
    // and the cleanup waits for the promise, so that even a late editor is destroyed.
    let isGone = false;
    void making.then((made) => !isGone && setEditor(made));
    return () => {
      isGone = true;
      void making.then((made) => made.destroy());
    };
  }, []);

  // A layout effect runs before the browser paints, so the text does not first appear at its top
  // and then jump.
  useLayoutEffect(() => {
    if (editor) returnToPlace(textKey, root.current!);
  }, [editor, textKey]);
  // Also runs when the editor arrives, which catches up on a `content` that changed while it was
  // being made.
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

  // The page element is there from the first render, beside the spinner, because the editor is
  // built into it.
  return (
    <div className={joinClassNames('md-editor__inner', contentClassName)}>
      {!readOnly && (
        // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the caret in the text
        <div
          className="md-editor__bar"
          onMouseDown={(event) => event.preventDefault()}
          onPointerDown={hearTyping}
        >
          {editor && format && <FormatBar editor={editor} format={format} />}
          {toolbarExtra && <div className="md-editor__toolbar-extra">{toolbarExtra}</div>}
        </div>
      )}
      {!editor && <Spinner />}
      <div
        ref={root}
        className="md-editor__page"
        onScroll={({ currentTarget }) => textKey && keepPlace(textKey, currentTarget)}
      />
    </div>
  );
}
