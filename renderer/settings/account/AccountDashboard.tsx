/*
 * Lays out the account page from the settings store: usage is requested on mount, and the store's
 * data, loading and error fields flow down to the cards.
 */
import { useEffect } from 'react';
import { useTranslation } from '../../language';
import { useSettingsStore } from '../../stores';
import { AccountUsageCharts } from './AccountUsageCharts';
import { AccountUsageSummaryCard } from './AccountUsageSummaryCard';
import { GatewayCredentialCard } from './GatewayCredentialCard';
import { MyCanvasShares } from './MyCanvasShares';
import { StorageTokenCard } from './StorageTokenCard';
import './AccountDashboard.css';

/** What a signed-in user sees of their account. */
export function AccountDashboard() {
  const { t } = useTranslation();
  const store = useSettingsStore();
  // Reading the store inside the effect keeps the dependency list empty, so usage is requested on
  // mount and not on each store change.
  useEffect(() => {
    void useSettingsStore.getState().fetchNewApiAccountUsage();
  }, []);

  // Both usage views share this object, so they load and fail together, and a retry from either
  // refreshes both. The credentials have loading and error fields of their own.
  const usage = {
    usageData: store.newApiAccountUsageData,
    loading: store.accountUsageLoading,
    error: store.accountUsageError,
    onRetry: store.fetchNewApiAccountUsage,
  };
  return (
    <div className="account-dashboard">
      <h2 className="tl-visually-hidden">{t('account.overview')}</h2>
      <AccountUsageSummaryCard {...usage} />
      <AccountUsageCharts {...usage} />
      <GatewayCredentialCard
        source={store.newApiSource}
        apiKey={store.newApiResolvedKey ?? ''}
        baseUrl={store.newApiResolvedUrl ?? ''}
        loading={store.credentialsLoading}
        error={store.credentialsError}
        onRetry={store.fetchNewApiCredentials}
      />
      <MyCanvasShares />
      <StorageTokenCard />
    </div>
  );
}
