import { useRef, useState } from 'react';
import { isKeyPlaceholder, previewOfKey } from '../../common/settings';
import { useTranslation } from '../language';
import { CloseIcon, IconButton, Input } from '../widgets';
import './KeyInput.css';

interface KeyInputProps {
  value: string;
  onChange: (value: string) => void;
  label: string;
  /** Shows dots also while the user types. */
  hidden?: boolean;
}

/**
 * A field for a secret. One that is stored stays where it is: the field says that there is one, and takes
 * another in its place. Emptying the field brings the stored one back; only the button removes it.
 */
export function KeyInput({ value, onChange, label, hidden }: KeyInputProps) {
  const { t } = useTranslation();
  const [isFocused, setIsFocused] = useState(false);
  const isStored = isKeyPlaceholder(value);
  const stored = useRef('');
  if (isStored) stored.current = value;

  const typed = isStored ? '' : value;
  return (
    <div className="key-input">
      <Input
        type={hidden ? 'password' : 'text'}
        aria-label={label}
        autoComplete="off"
        spellCheck={false}
        value={isFocused || hidden ? typed : previewOfKey(typed)}
        placeholder={t(isStored ? 'settings.keyStored' : 'settings.apiKeyPlaceholder')}
        onFocus={() => setIsFocused(true)}
        onBlur={() => setIsFocused(false)}
        onChange={(event) => onChange(event.target.value || stored.current)}
      />
      {isStored && (
        <IconButton
          label={t('settings.removeKey')}
          onClick={() => {
            stored.current = '';
            onChange('');
          }}
        >
          <CloseIcon />
        </IconButton>
      )}
    </div>
  );
}
