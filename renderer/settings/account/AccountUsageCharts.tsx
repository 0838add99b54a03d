/*
 * Turns the account's usage into two cards, a seven-day trend and a share per model, with the same
 * token total under both. Loading and failure are handled first, so everything after them can rely
 * on the data being there.
 */
import type { AccountUsage } from '../../../common/account';
import { useTranslation } from '../../language';
import { Notice } from '../../widgets';
import { Card } from '../Card';
import { type UsageCardProps, UsageFailureCard } from './AccountUsageSummaryCard';
import { UsageTrendChart } from './UsageTrendChart';
import { fillLastSevenDays, formatTotalTokens } from './usageFormats';
import './AccountUsageCharts.css';

/** The last seven days, and which models they went to. */
export function AccountUsageCharts({ usageData, loading, error, onRetry }: UsageCardProps) {
  const { t } = useTranslation();
  // Comes before the error check, so a retry shows placeholders instead of the old failure.
  if (loading) {
    return (
      <div className="usage-charts" aria-busy>
        <div className="account-placeholder usage-charts__placeholder" />
        <div className="account-placeholder usage-charts__placeholder" />
      </div>
    );
  }
  if (error || !usageData) return <UsageFailureCard error={error} onRetry={onRetry} />;

  const { quota, dailyTrend, byModel, statsAvailable } = usageData;
  const days = fillLastSevenDays(dailyTrend);
  // Sums the days that are drawn, not the quota: 1200 and 300 tokens with the other days at 0 give
  // 1500.
  const tokens = days.reduce((sum, day) => sum + day.tokens, 0);
  const total = t('account.usage.total', { tokens: formatTotalTokens(tokens) });
  // All three must hold. If statistics are reported as unavailable but some days or models did
  // arrive, they are shown without the notice.
  const hasNoStats = !statsAvailable && dailyTrend.length === 0 && byModel.length === 0;
  // A quota with both numbers at 0 counts as unknown, which changes the advice in the notice.
  const isQuotaKnown = quota.total > 0 || quota.used > 0;

  return (
    <div className="usage-charts">
      {hasNoStats && (
        <Notice>
          <div>
            <strong>{t('account.usage.noRecentStats')}</strong>
            <p>{t(isQuotaKnown ? 'account.usage.confirmStats' : 'account.usage.enableStats')}</p>
          </div>
        </Notice>
      )}
      <Card title={t('account.usage.trend')}>
        {dailyTrend.length > 0 ? (
          <UsageTrendChart days={days} />
        ) : (
          <p className="usage-charts__none">
            {t(hasNoStats ? 'account.usage.noTrend' : 'account.usage.noUsage')}
          </p>
        )}
        <footer className="usage-charts__total">{total}</footer>
      </Card>
      <Card title={t('account.usage.byModel')}>
        {byModel.length > 0 ? (
          <ModelShares byModel={byModel} />
        ) : (
          <p className="usage-charts__none">{t('account.usage.noModels')}</p>
        )}
        <footer className="usage-charts__total">{total}</footer>
      </Card>
    </div>
  );
}

/**
 * The percentage is both the bar's width and its label, taken as it comes without rounding or
 * clamping. Model names are the keys, so each may appear once.
 */
function ModelShares({ byModel }: Pick<AccountUsage, 'byModel'>) {
  return (
    <ul className="model-shares">
      {byModel.map(({ model, percentage }) => (
        <li key={model}>
          <span className="tl-one-line" title={model}>
            {model}
          </span>
          <i>
            <b style={{ width: `${percentage}%` }} />
          </i>
          <span>{percentage}%</span>
        </li>
      ))}
    </ul>
  );
}
