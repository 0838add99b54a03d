/*
 * Asks for the session once a minute while the store says that somebody is signed in. When the
 * answer is a clear no, it clears the account and shows a toast that leads to the login.
 */
import { useEffect } from 'react';
import { useNavigate } from 'react-router';
import { useTranslation } from '../language';
import { useProjectStore } from '../stores';
import { leavePage, useToastStore } from '../widgets';

const SESSION_CHECK_MS = 60_000;

/** Notices when the session has ended while somebody is signed in. */
export function useSessionCheck(): void {
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  const navigate = useNavigate();
  const { t } = useTranslation();
  useEffect(() => {
    if (!isLoggedIn) return;
    let isOver = false;
    const timer = setInterval(async () => {
      // A rejected call becomes undefined and is treated like an unsuccessful answer: the account
      // stays, and the next tick asks again.
      const answer = await appBridge.account.supabaseGetSession().catch(() => undefined);
      // Whoever signed out meanwhile knows already.
      if (isOver || !answer?.success || answer.data.loggedIn) return;
      useProjectStore.getState().clearAccount();
      useToastStore.getState().addToast({
        message: t('account.sessionExpired'),
        tone: 'warning',
        action: { label: t('account.goToLogin'), onClick: () => leavePage(() => navigate('/account')) },
        duration: 15_000,
      });
    }, SESSION_CHECK_MS);
    return () => {
      // `clearInterval` stops later ticks but not a question already under way; this flag makes
      // its answer count for nothing.
      isOver = true;
      clearInterval(timer);
    };
  }, [isLoggedIn, navigate, t]);
}
