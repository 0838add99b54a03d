import { useTranslation } from '../language';
import { AccountCheckIcon, AccountCrossIcon, AccountSearchIcon, Button, Spinner } from '../widgets';
import type { KeyCheck } from './useKeyCheck';
import './KeyCheckButton.css';

const LOOKS = {
  none: { textKey: 'settings.validate', icon: <AccountSearchIcon /> },
  running: { textKey: 'settings.validating', icon: <Spinner /> },
  passed: { textKey: 'settings.validationSuccess', icon: <AccountCheckIcon /> },
  failed: { textKey: 'settings.validationFailed', icon: <AccountCrossIcon /> },
};

/** Runs a check, and then shows how it went. */
export function KeyCheckButton({ check, disabled }: { check: KeyCheck; disabled: boolean }) {
  const { t } = useTranslation();
  const { textKey, icon } = LOOKS[check.verdict];
  return (
    <Button
      size="large"
      className={`key-check key-check--${check.verdict}`}
      disabled={disabled || check.verdict === 'running'}
      onClick={check.run}
    >
      {icon}
      <span aria-live="polite">{t(textKey)}</span>
    </Button>
  );
}
