/*
 * Draws a magnifier beside a search input that keeps no text itself: each change hands the new
 * string to `onChange`, and the field shows what comes back as `value`.
 */
import { Search } from 'lucide-react';
import { Input } from './Field';
import './SearchField.css';

/** Looks through what stands beside it. `label` shows while it is empty. */
export function SearchField(props: {
  label: string;
  value: string;
  onChange: (text: string) => void;
  disabled?: boolean;
}) {
  return (
    <div className="search-field">
      <Search size={16} />
      <Input
        type="search"
        className="tl-input--bar"
        aria-label={props.label}
        placeholder={props.label}
        value={props.value}
        disabled={props.disabled}
        onChange={(event) => props.onChange(event.target.value)}
      />
    </div>
  );
}
