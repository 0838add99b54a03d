import { type ReactNode, type Ref, Suspense, useImperativeHandle, useRef } from 'react';
import { later, Spinner } from '../../widgets';
import './MarkdownEditor.css';

// The editors are large.
const RichMarkdownEditorInner = later(async () => (await import('./RichMarkdownEditorInner')).default);
const SourceMarkdownEditor = later(async () => (await import('./SourceMarkdownEditor')).default);

/** What a page can do with an editor besides giving it its text. Nothing happens before the editor is there. */
export interface MarkdownEditorHandle {
  /** "" before the editor is there. */
  getMarkdown(): string;
  /** Replaces the whole text; `onChange` does not hear of it. */
  setMarkdown(markdown: string): void;
  /** At the selection; `onChange` hears of it as of typing. */
  insertMarkdown(markdown: string): void;
}

export interface MarkdownEditorProps {
  /** The text as the page knows it. Giving back what `onChange` reported costs nothing. */
  content: string;
  onChange: (markdown: string) => void;
  readOnly?: boolean;
  /** Stands in the bar above the text. */
  toolbarExtra?: ReactNode;
  contentClassName?: string;
  /** The folder of the project from which relative addresses of pictures count. */
  folder?: string;
  /** Shows the YAML header of a document as a block of its own. */
  enableFrontmatter?: boolean;
  /** Names the text: whoever comes back to it finds the place where they left it. */
  textKey?: string;
  ref?: Ref<MarkdownEditorHandle>;
}

/** Markdown to write as it will look, or in "source" mode as it is. */
export function MarkdownEditor({
  mode = 'rich',
  ref,
  ...props
}: MarkdownEditorProps & { mode?: 'rich' | 'source' }) {
  const editor = useRef<MarkdownEditorHandle>(null);
  useImperativeHandle(
    ref,
    () => ({
      getMarkdown: () => editor.current?.getMarkdown() ?? '',
      setMarkdown: (markdown) => editor.current?.setMarkdown(markdown),
      insertMarkdown: (markdown) => editor.current?.insertMarkdown(markdown),
    }),
    [],
  );
  const Editor = mode === 'source' ? SourceMarkdownEditor : RichMarkdownEditorInner;
  return (
    <Suspense fallback={<Spinner />}>
      <Editor {...props} ref={editor} />
    </Suspense>
  );
}
