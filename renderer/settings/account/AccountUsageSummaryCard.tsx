/*
 * Turns the props into one of three cards: a placeholder while loading, a failure card, or the
 * quota ring with four figures. Nothing is fetched or kept here, so the caller owns the data and
 * decides what a retry does. Ring and numbers go through the helpers of usageFormats, so rounding
 * is settled there.
 */
import type { AccountUsage } from '../../../common/account';
import { useTranslation } from '../../language';
import { Button } from '../../widgets';
import { Card, Row } from '../Card';
import { UsageProgressRing } from './UsageProgressRing';
import { formatCompactCount, usagePercent } from './usageFormats';
import './AccountUsageSummaryCard.css';

export interface UsageCardProps {
  usageData: AccountUsage | null;
  loading: boolean;
  /**
   * Shown word for word; null or an empty text gives way to a translated general message.
   */
  error: string | null;
  /**
   * Left out, the failure card has no button.
   */
  onRetry?: () => void;
}

const RING_SIZE = 80;

/** How much of the account's quota is left. */
export function AccountUsageSummaryCard({ usageData, loading, error, onRetry }: UsageCardProps) {
  const { t } = useTranslation();
  // Comes first, so that a retry hides the earlier error or the old figures.
  if (loading) return <Placeholder />;
  // Missing data without an error counts as a failure too, which lets the lines below read
  // usageData without a null check.
  if (error || !usageData) return <UsageFailureCard error={error} onRetry={onRetry} />;

  const { user, quota, todayTokens } = usageData;
  // Each label is both the end of a text key and the React key, so it must be unique. A value of
  // 12345 is shown as "12K".
  const figures = [
    { label: 'accountQuota', value: quota.total },
    { label: 'used', value: quota.used, tone: 'warning' },
    { label: 'remaining', value: quota.remaining, tone: 'success' },
    { label: 'today', value: todayTokens },
  ];
  return (
    <Card>
      <div className="usage-summary">
        {quota.total > 0 && (
          <UsageProgressRing percent={usagePercent(quota.used, quota.total)} size={RING_SIZE} />
        )}
        <strong className="usage-summary__name tl-one-line" title={user.username}>
          {user.displayName || user.username}
        </strong>
        <dl className="usage-summary__figures">
          {figures.map(({ label, value, tone }) => (
            <div key={label} data-tone={tone}>
              <dt>{t(`account.usage.${label}`)}</dt>
              <dd>{formatCompactCount(value)}</dd>
            </div>
          ))}
        </dl>
      </div>
    </Card>
  );
}

export function UsageFailureCard({ error, onRetry }: Pick<UsageCardProps, 'error' | 'onRetry'>) {
  const { t } = useTranslation();
  return (
    <Card>
      <Row label={<span role="alert">{error || t('account.usage.loadFailed')}</span>}>
        {onRetry && <Button onClick={onRetry}>{t('account.usage.retry')}</Button>}
      </Row>
    </Card>
  );
}

function Placeholder() {
  return (
    <Card>
      <div className="usage-summary" aria-busy>
        <div className="account-placeholder usage-summary__ring" />
        <div className="usage-summary__lines">
          <div className="account-placeholder" />
          <div className="account-placeholder" />
          <div className="account-placeholder" />
        </div>
      </div>
    </Card>
  );
}
