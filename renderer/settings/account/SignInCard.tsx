/*
 * Takes an email and a password and hands them to signIn, which stores the account for the rest of
 * the program. The card itself keeps only the typed values, the busy flag and the last error.
 * Those who bring their own gateway can go to the API settings instead.
 */
import { type FormEvent, useState } from 'react';
import { useNavigate } from 'react-router';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { Button, Notice, Spinner, TextField, UserIcon } from '../../widgets';
import { signIn } from './accountRequests';
import './SignInCard.css';

export function SignInCard() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const [isSigningIn, setIsSigningIn] = useState(false);
  const [error, setError] = useState('');

  async function submit(event: FormEvent) {
    // Keeps the browser from submitting the form itself and loading a page.
    event.preventDefault();
    // Blanks alone count as empty. The return only ends the submit; no request is made.
    if (!email.trim() || !password.trim()) return setError(t('account.emailPasswordRequired'));
    setIsSigningIn(true);
    setError('');
    try {
      // The email loses surrounding blanks, but the password goes out as typed, since blanks may
      // belong to it. The wait includes fetching the gateway credentials, while voices and models
      // load on their own.
      await signIn(email.trim(), password, t('account.loginFailed'));
    } catch (failure) {
      setError(messageOf(failure, t('account.loginFailed')));
    }
    // Reached after success and failure alike, because the catch above does not throw again.
    setIsSigningIn(false);
  }

  // Really disabled, the field would lose the focus, and a wrong password is typed again.
  const locked = { readOnly: isSigningIn, 'aria-disabled': isSigningIn };
  // The form has noValidate, so the check in submit and its translated message apply instead of
  // the browser's own bubbles.
  return (
    <div className="sign-in">
      <form className="sign-in__card" onSubmit={submit} noValidate>
        <h2>
          <UserIcon />
          {t('account.signIn')}
        </h2>
        {error && <Notice tone="danger">{error}</Notice>}
        <TextField
          label={t('account.email')}
          type="email"
          autoComplete="username"
          autoFocus
          {...locked}
          value={email}
          placeholder="name@example.com"
          onChange={setEmail}
        />
        <TextField
          label={t('account.password')}
          type="password"
          autoComplete="current-password"
          {...locked}
          value={password}
          placeholder="********"
          onChange={setPassword}
        />
        <Button type="submit" tone="primary" size="large" disabled={isSigningIn}>
          {isSigningIn && <Spinner />}
          {t(isSigningIn ? 'account.signingIn' : 'account.signIn')}
        </Button>
      </form>
      <Button tone="quiet" onClick={() => navigate('/settings', { state: { section: 'api' } })}>
        {t('account.useOwnGateway')}
      </Button>
    </div>
  );
}
