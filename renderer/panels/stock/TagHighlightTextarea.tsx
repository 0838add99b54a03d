import { type UIEvent, useRef } from 'react';
import { findHashtagAtCaret, tokenizeHashtags } from '../../../common/prompts';
import { joinClassNames } from '../../widgets';
import './TagHighlightTextarea.css';

interface TagHighlightTextareaProps {
  value: string;
  onChange: (value: string) => void;
  /** Gets the keyword without its "#". */
  onHashtagClick?: (keyword: string) => void;
  placeholder?: string;
  label?: string;
  className?: string;
  /** As high as its text. */
  autoResize?: boolean;
}

/** A text in which hashtags stand out and can be clicked. */
export function TagHighlightTextarea({
  value,
  onChange,
  onHashtagClick,
  placeholder,
  label,
  className,
  autoResize = false,
}: TagHighlightTextareaProps) {
  const looks = useRef<HTMLDivElement>(null);
  function follow({ currentTarget: { scrollTop, scrollLeft } }: UIEvent<HTMLTextAreaElement>) {
    looks.current?.scrollTo(scrollLeft, scrollTop);
  }

  return (
    <div className={joinClassNames('tag-textarea', autoResize && 'tag-textarea--grows', className)}>
      <div ref={looks} className="tag-textarea__looks" aria-hidden>
        {tokenizeHashtags(value).map((token, at) =>
          token.keyword === undefined ? (
            token.value
          ) : (
            // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text
            <mark key={at}>{token.value}</mark>
          ),
        )}
        {/* A line end at the end of the text has a line of its own. */}
        {'\n'}
      </div>
      <textarea
        rows={autoResize ? 1 : 4}
        value={value}
        placeholder={placeholder}
        aria-label={label}
        onChange={({ target }) => onChange(target.value)}
        onScroll={follow}
        onClick={({ currentTarget }) => {
          const { selectionStart, selectionEnd } = currentTarget;
          const tag = selectionStart === selectionEnd && findHashtagAtCaret(value, selectionStart);
          if (tag) onHashtagClick?.(tag.keyword);
        }}
      />
    </div>
  );
}
