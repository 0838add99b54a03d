/*
 * Shows the state of a key check as one button: text, icon and class all follow from the verdict,
 * and a press calls the check's `run`. The button holds no state of its own.
 */
import type { ReactNode } from 'react';
import { useTranslation } from '../language';
import { AccountCheckIcon, AccountCrossIcon, AccountSearchIcon, Button, Spinner } from '../widgets';
import type { KeyCheck } from './useKeyCheck';
import './KeyCheckButton.css';

/**
 * The null icon of `running` makes way for the caller's `runningIcon`, or a spinner by default.
 */
const LOOKS = {
  none: { textKey: 'settings.validate', icon: <AccountSearchIcon /> },
  running: { textKey: 'settings.validating', icon: null },
  passed: { textKey: 'settings.validationSuccess', icon: <AccountCheckIcon /> },
  failed: { textKey: 'settings.validationFailed', icon: <AccountCrossIcon /> },
};

/** Runs a check, and then shows how it went. */
export function KeyCheckButton(props: { check: KeyCheck; disabled: boolean; runningIcon?: ReactNode }) {
  const { check, disabled, runningIcon = <Spinner /> } = props;
  const { t } = useTranslation();
  const { textKey, icon } = LOOKS[check.verdict];
  // Disabled while running, so a second press cannot start another check; after either result it
  // can be run again.
  return (
    <Button
      size="large"
      className={`key-check key-check--${check.verdict}`}
      disabled={disabled || check.verdict === 'running'}
      onClick={check.run}
    >
      {icon ?? runningIcon}
      <span aria-live="polite">{t(textKey)}</span>
    </Button>
  );
}
