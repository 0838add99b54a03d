import { useEffect } from 'react';
import { useNavigate } from 'react-router';
import { useTranslation } from '../language';
import { useProjectStore } from '../stores';
import { useToastStore } from '../widgets';
import { takeUpAccount } from './bootstrapRenderer';

const SESSION_CHECK_MS = 60_000;

/**
 * Notices when a session has ended, and when there is one after all: the program may have started before the
 * network was there, or the user signed in elsewhere.
 */
export function useSessionCheck(): void {
  const userId = useProjectStore((state) => state.accountUser?.id);
  const navigate = useNavigate();
  const { t } = useTranslation();
  useEffect(() => {
    let isOver = false;
    const timer = setInterval(async () => {
      const answer = await appBridge.account.supabaseGetSession().catch(() => undefined);
      // Whoever signed in or out meanwhile knows better.
      if (isOver || !answer?.success || answer.data.user?.id === userId) return;
      if (answer.data.user) return takeUpAccount(answer.data.user);
      useProjectStore.getState().clearAccount();
      useToastStore.getState().addToast({
        message: t('account.sessionExpired'),
        action: { label: t('account.goToLogin'), onClick: () => navigate('/account') },
        duration: 15_000,
      });
    }, SESSION_CHECK_MS);
    return () => {
      isOver = true;
      clearInterval(timer);
    };
  }, [userId, navigate, t]);
}
