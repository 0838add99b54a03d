import { useTranslation } from '../../language';
import { Button, Notice } from '../../widgets';

/** In the size of the card that comes. */
export function CardPlaceholder() {
  const { t } = useTranslation();
  return (
    <section
      className="storage-placeholder tl-card"
      role="status"
      aria-label={t('settings.memory.storage.scanning')}
    />
  );
}

/** In place of figures that could not be had. */
export function FailedCard(props: { title: string; error: string; onRetry: () => void }) {
  const { t } = useTranslation();
  return (
    <section className="storage-cleanup tl-card" aria-label={props.title}>
      <h3>{props.title}</h3>
      <Notice tone="danger">
        <span>{props.error}</span>
      </Notice>
      <footer>
        <Button size="large" onClick={props.onRetry}>
          {t('common.retry')}
        </Button>
      </footer>
    </section>
  );
}
