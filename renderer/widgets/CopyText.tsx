import { Check, Copy } from 'lucide-react';
import { useCopied } from './useCopied';
import './CopyText.css';

interface CopyTextProps {
  text: string;
  /** What pressing it does. */
  label: string;
  /** Stands in the text's place once it is copied. */
  done: string;
}

/** A slug or an id that is its own button. */
export function CopyText({ text, label, done }: CopyTextProps) {
  const { isCopied, copy } = useCopied(text);
  return (
    <button
      type="button"
      className="copy-text"
      data-copied={isCopied || undefined}
      aria-label={`${label}: ${text}`}
      title={text}
      onClick={copy}
    >
      {isCopied ? <Check size={13} /> : <Copy size={13} />}
      {isCopied ? <span role="status">{done}</span> : <code className="tl-one-line">{text}</code>}
    </button>
  );
}
