/*
 * Shows who is signed in, with buttons to change the password and to sign out. The only state held
 * here is whether the password dialog is open.
 */
import { LockKeyhole, LogOut } from 'lucide-react';
import { useState } from 'react';
import type { AccountUser } from '../../../common/account';
import { useTranslation } from '../../language';
import { Button } from '../../widgets';
import { signOut } from './accountRequests';
import { ChangePasswordDialog } from './ChangePasswordDialog';

export function AccountActions({ user }: { user: AccountUser }) {
  const { t } = useTranslation();
  // The dialog is mounted only while this is true, so closing it drops whatever state it held.
  const [isChangingPassword, setIsChangingPassword] = useState(false);
  // An empty name falls through to the email, and an empty email to the 'unnamed' text.
  return (
    <>
      <div className="account-panel__user">
        {user.avatarUrl && <img src={user.avatarUrl} alt="" />}
        <span className="tl-one-line">{user.name || user.email || t('account.unnamed')}</span>
      </div>
      <Button tone="quiet" onClick={() => setIsChangingPassword(true)}>
        <LockKeyhole size={16} />
        {t('account.changePassword')}
      </Button>
      <Button tone="quiet" onClick={signOut}>
        <LogOut size={16} />
        {t('account.logout')}
      </Button>
      {isChangingPassword && <ChangePasswordDialog onClose={() => setIsChangingPassword(false)} />}
    </>
  );
}
