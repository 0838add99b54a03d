import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { Notice } from '../../widgets';

/** In a version without accounts, in panels whose own media travel by the cloud storage of one. */
export function StorageNote() {
  const { t } = useTranslation();
  return hasHostedService() ? null : <Notice tone="accent">{t('failures.storageSignedOut')}</Notice>;
}
