import type { Place } from '../../../common/project';
import { useTranslation } from '../../language';
import { useFilmState } from '../../stores';
import { Notice } from '../../widgets';

/**
 * Stands with the question whether media should be made, where some could not be for want of cloud storage: better known
 * before the pictures and voices for them are paid for.
 */
export function StorageWarning({ place }: { place: Place }) {
  const { t } = useTranslation();
  const isMissed = useFilmState(place)?.media.left.some(({ why }) => why === 'noStorage');
  return isMissed ? <Notice tone="warning">{t('chat.canvasReady.noStorage')}</Notice> : null;
}
