/*
 * Asks for the old password and twice for the new one, checks them locally and sends the change. A
 * submit runs through findPasswordFault first and reaches changePassword only without a fault. The
 * progress state then drives everything visible: locked fields, the button text, the success
 * notice and the closing after a delay. A failure leads back to the open form with what was typed
 * still in it.
 */
import { Eye, EyeOff } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { Button, Dialog, Field, Input, Notice, useExpiry } from '../../widgets';
import { changePassword } from './accountRequests';
import { findPasswordFault } from './findPasswordFault';
import './ChangePasswordDialog.css';

/**
 * Leaves time to read the success notice before the dialog goes away.
 */
const CLOSE_DELAY_MS = 1500;

export function ChangePasswordDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation();
  // The submit button stands in the footer, outside the form element, so only this id ties it to
  // the form.
  const formId = useId();
  const [passwords, setPasswords] = useState({ old: '', new: '', again: '' });
  const [error, setError] = useState('');
  // Goes from 'open' to 'changing' and on to 'changed', or back to 'open' when the request fails.
  const [progress, setProgress] = useState<'open' | 'changing' | 'changed'>('open');

  // The condition holds only after a success, so a refused change leaves the dialog open for
  // another try.
  useExpiry(progress === 'changed', CLOSE_DELAY_MS, onClose);

  async function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load a page anew.
    event.preventDefault();
    const fault = findPasswordFault(passwords);
    // Also clears the error of an earlier try once the passwords pass the check.
    setError(fault ? t(fault) : '');
    if (fault) return;
    setProgress('changing');
    const fallback = t('account.passwordChangeFailed');
    try {
      await changePassword(passwords.old, passwords.new, fallback);
      setProgress('changed');
    } catch (failure) {
      // An answer without success arrives here as well, because changePassword throws for it.
      setError(messageOf(failure, fallback));
      setProgress('open');
    }
  }

  // 'changed' counts as busy too. The disabled submit button also keeps Enter from sending the
  // form again during the delay.
  const isBusy = progress !== 'open';
  // A plain function and not a component: a component defined in here would be a new type at each
  // render, and its input would be mounted again and lose the focus while typing.
  const field = (name: keyof typeof passwords, labelKey: string) => (
    <PasswordField
      label={t(labelKey)}
      isNew={name !== 'old'}
      isLocked={isBusy}
      value={passwords[name]}
      onChange={(value) => setPasswords((all) => ({ ...all, [name]: value }))}
    />
  );
  return (
    <Dialog
      title={t('account.changePassword')}
      onClose={onClose}
      width={400}
      footer={
        <>
          <Button disabled={isBusy} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button type="submit" form={formId} tone="primary" disabled={isBusy}>
            {t(progress === 'changing' ? 'account.changing' : 'account.changePassword')}
          </Button>
        </>
      }
    >
      <form id={formId} className="change-password" onSubmit={submit}>
        {error && <Notice tone="danger">{error}</Notice>}
        {progress === 'changed' && <Notice tone="success">{t('account.passwordChanged')}</Notice>}
        {field('old', 'account.oldPassword')}
        {field('new', 'account.newPassword')}
        {field('again', 'account.confirmNewPassword')}
      </form>
    </Dialog>
  );
}

interface PasswordFieldProps {
  label: string;
  /**
   * Picks the autocomplete hint, so that a password manager fills in the current password only in
   * the old field.
   */
  isNew: boolean;
  isLocked: boolean;
  value: string;
  onChange: (value: string) => void;
}

function PasswordField({ label, isNew, isLocked, value, onChange }: PasswordFieldProps) {
  const { t } = useTranslation();
  // Kept by each field for itself, so showing one password leaves the other two hidden.
  const [isShown, setIsShown] = useState(false);
  return (
    <Field label={label}>
      <span className="change-password__field">
        <Input
          type={isShown ? 'text' : 'password'}
          autoComplete={isNew ? 'new-password' : 'current-password'}
          // Really disabled, it would lose the focus, and a refused password is typed again.
          readOnly={isLocked}
          aria-disabled={isLocked}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
        <Button
          tone="quiet"
          tabIndex={-1}
          aria-label={t(isShown ? 'account.hidePassword' : 'account.showPassword')}
          className="tl-button--icon"
          onClick={() => setIsShown(!isShown)}
        >
          {isShown ? <EyeOff size={16} /> : <Eye size={16} />}
        </Button>
      </span>
    </Field>
  );
}
