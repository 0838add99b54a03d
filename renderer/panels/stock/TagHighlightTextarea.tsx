import { findHashtagAtCaret, tokenizeHashtags } from '../../../common/prompts';
import { joinClassNames } from '../../widgets';
import { MarkedTextarea } from '../fields/MarkedTextarea';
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
  return (
    <MarkedTextarea
      className={joinClassNames('tag-textarea', autoResize && 'tag-textarea--grows', className)}
      rows={autoResize ? 1 : 4}
      value={value}
      placeholder={placeholder}
      aria-label={label}
      onChange={({ target }) => onChange(target.value)}
      onClick={({ currentTarget }) => {
        const { selectionStart, selectionEnd } = currentTarget;
        const tag = selectionStart === selectionEnd && findHashtagAtCaret(value, selectionStart);
        if (tag) onHashtagClick?.(tag.keyword);
      }}
    >
      {/* An empty field is as high as its placeholder. */}
      {autoResize && !value && placeholder}
      {tokenizeHashtags(value).map((token, at) =>
        token.keyword === undefined ? (
          token.value
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text
          <mark key={at}>{token.value}</mark>
        ),
      )}
    </MarkedTextarea>
  );
}
