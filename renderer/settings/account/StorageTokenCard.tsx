/*
 * Shows until when the storage token holds and lets the user renew it. The time is read once when
 * the card appears; a press on the button has the old token dropped and a new one fetched. Both
 * paths end in one state object, from which the text and the button are derived.
 */
import { CloudCog } from 'lucide-react';
import { useEffect, useState } from 'react';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { AccountRefreshIcon, Button, Spinner } from '../../widgets';
import { Card } from '../Card';
import { formatDateTime, formatRelativeTime } from './accountFormats';
import { readStorageExpiration, renewStorageToken } from './accountRequests';

/**
 * One object, so that a single setState can replace all three at once and no old error outlives a
 * new try.
 */
interface TokenState {
  expiration?: string;
  error?: string;
  isRefreshing?: boolean;
}

/** How long the cloud storage can be used without asking again. */
export function StorageTokenCard() {
  const { t, language } = useTranslation();
  const [{ expiration, error, isRefreshing }, setState] = useState<TokenState>({});

  // The present state is spread last and wins: if a renewal finishes before this first read, its
  // newer time is not overwritten.
  useEffect(() => {
    // Without an answer the card says what the token is for.
    readStorageExpiration('').then(
      (found) => setState((state) => ({ expiration: found, ...state })),
      () => {},
    );
  }, []);

  async function refresh() {
    // Drops the old time and error too, so the general description stands there during the
    // renewal.
    setState({ isRefreshing: true });
    const fallback = t('account.stsTokenRefreshFailed');
    try {
      setState({ expiration: await renewStorageToken(fallback) });
    } catch (failure) {
      // The earlier time is not brought back, as the renewal starts by invalidating the old token.
      setState({ error: messageOf(failure, fallback) });
    }
  }

  function describe(): string {
    if (!expiration) return t('account.stsTokenDesc');
    const datetime = formatDateTime(expiration, language);
    // A token that ends at this very millisecond counts as expired. One with 12 minutes left gets
    // the relative text "in 12 minutes" in English.
    const isOver = new Date(expiration).getTime() <= Date.now();
    return isOver
      ? t('account.stsTokenExpired', { datetime })
      : t('account.stsTokenValidUntil', { datetime, relative: formatRelativeTime(expiration, language) });
  }

  return (
    <Card
      icon={<CloudCog size={16} />}
      title="STS Token"
      text={error ? <span role="alert">{error}</span> : describe()}
      action={
        <Button disabled={isRefreshing} onClick={refresh}>
          {isRefreshing ? <Spinner /> : <AccountRefreshIcon />}
          {t(isRefreshing ? 'account.stsTokenRefreshing' : 'account.stsTokenRefresh')}
        </Button>
      }
    />
  );
}
