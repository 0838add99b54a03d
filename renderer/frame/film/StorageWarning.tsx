import { type Place, placeKey } from '../../../common/project';
import { useTranslation } from '../../language';
import { lacksStorage, useLoaded } from '../../stores';
import { Notice } from '../../widgets';

/** Stands with the question whether media should be made, where some could not be for want of cloud storage. */
export function StorageWarning({ place }: { place: Place }) {
  const { t } = useTranslation();
  const lack = useLoaded(placeKey(place), () => lacksStorage(place));
  if (lack.state !== 'ready' || !lack.value) return null;
  return <Notice tone="warning">{t('chat.canvasReady.noStorage')}</Notice>;
}
