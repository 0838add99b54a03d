/*
 * Draws each tag with its own remove button and hands the tag's text to the parent, which owns the
 * list. The texts serve as keys, so they must be distinct.
 */
import { X } from 'lucide-react';
import { t } from '../language';
import './TagList.css';

/** Short texts that can be taken away one by one. */
export function TagList({ tags, onRemove }: { tags: readonly string[]; onRemove: (tag: string) => void }) {
  if (tags.length === 0) return null;
  return (
    <ul className="tag-list">
      {tags.map((tag) => (
        <li key={tag}>
          <span className="tl-one-line">{tag}</span>
          <button type="button" aria-label={`${t('common.remove')} ${tag}`} onClick={() => onRemove(tag)}>
            <X size={12} />
          </button>
        </li>
      ))}
    </ul>
  );
}
