import { useImperativeHandle, useRef } from 'react';
import { useTranslation } from '../../language';
import { joinClassNames } from '../../widgets';
import type { MarkdownEditorProps } from './MarkdownEditor';

export function SourceMarkdownEditor({
  content,
  onChange,
  readOnly,
  contentClassName,
  ref,
}: MarkdownEditorProps) {
  const { t } = useTranslation();
  const input = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle(
    ref,
    () => ({
      getMarkdown: () => input.current?.value ?? '',
      setMarkdown(markdown) {
        if (input.current) input.current.value = markdown;
      },
      insertMarkdown(markdown) {
        const area = input.current;
        if (!area) return;
        const end = area.value.length;
        const isFocused = document.activeElement === area;
        const [from, to] = isFocused ? [area.selectionStart, area.selectionEnd] : [end, end];
        area.setRangeText(markdown, from, to, 'end');
        onChange(area.value);
      },
    }),
    [onChange],
  );
  return (
    <textarea
      ref={input}
      className={joinClassNames('md-editor__source-input', contentClassName)}
      aria-label={t('fileEditor.markdown.source')}
      spellCheck={false}
      readOnly={readOnly}
      value={content}
      onChange={(event) => onChange(event.target.value)}
    />
  );
}
