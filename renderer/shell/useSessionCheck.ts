import { useEffect } from 'react';
import { useNavigate } from 'react-router';
import { useTranslation } from '../language';
import { useProjectStore } from '../stores';
import { useToastStore } from '../widgets';
import { takeUpAccount } from './bootstrapRenderer';

const SESSION_CHECK_MS = 60_000;

/**
 * Notices when the session has ended while somebody is signed in, and when the network comes back that the account
 * could not be asked for at the start.
 */
export function useSessionCheck(): void {
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  const navigate = useNavigate();
  const { t } = useTranslation();
  useEffect(() => {
    let isOver = false;
    async function check() {
      const answer = await appBridge.account.supabaseGetSession().catch(() => undefined);
      // Whoever signed in or out meanwhile knows better.
      if (isOver || !answer?.success || answer.data.loggedIn === isLoggedIn) return;
      if (answer.data.user) return takeUpAccount(answer.data.user);
      useProjectStore.getState().clearAccount();
      useToastStore.getState().addToast({
        message: t('account.sessionExpired'),
        action: { label: t('account.goToLogin'), onClick: () => navigate('/account') },
        duration: 15_000,
      });
    }
    const timer = isLoggedIn ? setInterval(check, SESSION_CHECK_MS) : undefined;
    window.addEventListener('online', check);
    return () => {
      isOver = true;
      clearInterval(timer);
      window.removeEventListener('online', check);
    };
  }, [isLoggedIn, navigate, t]);
}
