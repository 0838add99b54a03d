/*
 * Shows the given error, or a translated general text when it is null or empty, beside a button
 * that leaves the retry to the caller.
 */
import { useTranslation } from '../../language';
import { Button } from '../../widgets';
import { Card, Row } from '../sections/Card';

export function UsageFailure({ error, onRetry }: { error: string | null; onRetry: () => void }) {
  const { t } = useTranslation();
  return (
    <Card>
      <Row label={<span role="alert">{error || t('account.usage.loadFailed')}</span>}>
        <Button onClick={onRetry}>{t('account.usage.retry')}</Button>
      </Row>
    </Card>
  );
}
