import { useTranslation } from '../../language';
import { Button, EmptyState, Notice, Waiting } from '../../widgets';

interface LoadStateProps {
  isLoading: boolean;
  loadingLabel: string;
  error: string | null | undefined;
  onRetry: () => void;
  /** What is said when there is nothing. */
  emptyTitle: string;
  /** What can be done about it. */
  refreshLabel?: string;
}

/** Stands in the place of a list that shows nothing. */
export function LoadState(props: LoadStateProps) {
  const { isLoading, loadingLabel, error, onRetry, emptyTitle, refreshLabel } = props;
  const { t } = useTranslation();
  if (isLoading) {
    return <Waiting className="library-loading">{loadingLabel}</Waiting>;
  }
  if (!error) {
    const refresh = refreshLabel && <Button onClick={onRetry}>{refreshLabel}</Button>;
    return <EmptyState title={emptyTitle} action={refresh} />;
  }
  return (
    <div className="library-failure">
      <Notice tone="danger">{error}</Notice>
      <Button onClick={onRetry}>{t('common.retry')}</Button>
    </div>
  );
}
