import { useNavigate } from 'react-router';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import { AccountBackIcon, Button, Tooltip } from '../../widgets';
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
  const account = isLoggedIn ? user : null;

  return (
    <div className="account-panel">
      <header className="account-panel__head">
        <Tooltip text={t('common.back')}>
          <Button tone="quiet" onClick={() => navigate('/')}>
            <AccountBackIcon />
            {t('account.backToWorkspace')}
          </Button>
        </Tooltip>
        {account ? <AccountActions user={account} /> : <h1>{t('account.title')}</h1>}
      </header>
      {account ? <AccountDashboard /> : <SignInCard />}
    </div>
  );
}
