/*
 * Chooses what the account page shows: the dashboard for a signed-in user, otherwise the sign-in
 * card, or a way to the settings where there is no hosted service.
 */
import { useNavigate } from 'react-router';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import { Button, CentredPage, EmptyState, UserIcon } from '../../widgets';
import { AccountActions } from './AccountActions';
import { AccountDashboard } from './AccountDashboard';
import { SignInCard } from './SignInCard';
import './AccountPanel.css';

/** Where the user signs in, and sees what their account has used. */
export function AccountPanel() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  const user = useProjectStore((state) => state.accountUser);
  // Needs both the flag and the user. A user still in the store after the flag is cleared counts
  // as signed out, and so does a flag without a user.
  const account = isLoggedIn ? user : null;

  return (
    <CentredPage
      title={t('account.title')}
      onBack={() => navigate('/')}
      actions={account && <AccountActions user={account} />}
    >
      {account ? <AccountDashboard /> : hasHostedService() ? <SignInCard /> : <NoService />}
    </CentredPage>
  );
}

/**
 * The section in the location state makes the settings page scroll to its 'api' part after
 * opening.
 */
function NoService() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <EmptyState
      icon={<UserIcon />}
      title={t('account.noService')}
      action={
        <Button size="large" onClick={() => navigate('/settings', { state: { section: 'api' } })}>
          {t('sidebar.settings')}
        </Button>
      }
    />
  );
}
