/*
 * Renders one secret input whose text depends on focus: the raw draft while focused, and otherwise
 * a preview of the draft or, with nothing typed, of the stored secret. Typing goes straight to the
 * platform object handed in, so the focus flag is the only state kept here. A failed check becomes
 * the error, and a passed one with a reason replaces the hint.
 */
import { useState } from 'react';
import { previewOfKey } from '../../../common/settings';
import { Field, Input } from '../../widgets';
import { KeyCheckButton } from '../KeyCheckButton';
import type { Platform } from './usePlatform';

/** The secret of a chat program, and the button that tries it. The stored one shows as its preview. */
export function SecretField(props: {
  label: string;
  placeholder: string;
  hint?: string;
  platform: Platform;
}) {
  const { label, placeholder, hint, platform } = props;
  const { check, secret, hasCredentials, typeSecret } = platform;
  const [isFocused, setIsFocused] = useState(false);
  // The verdict is tested first because check.reason also carries the text of a passed check,
  // which must not appear as an error.
  const hasFailed = check.verdict === 'failed';
  return (
    <div className="settings-fields">
      <Field
        label={label}
        hint={(check.verdict === 'passed' && check.reason) || hint}
        error={hasFailed && check.reason}
      >
        <Input
          autoComplete="off"
          spellCheck={false}
          aria-invalid={hasFailed}
          value={isFocused ? secret.typed : previewOfKey(secret.typed) || (secret.preview ?? '')}
          placeholder={secret.isKnown ? undefined : placeholder}
          onFocus={() => setIsFocused(true)}
          onBlur={() => setIsFocused(false)}
          onChange={(event) => typeSecret(event.target.value)}
        />
      </Field>
      <KeyCheckButton check={check} disabled={!hasCredentials} />
    </div>
  );
}
