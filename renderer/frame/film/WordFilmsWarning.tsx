import type { Place } from '../../../common/project';
import { quoteNames } from '../../../common/text/quoteNames';
import { useTranslation } from '../../language';
import { useFilmState } from '../../stores';
import { Notice } from '../../widgets';

/** Stands with the question whether media should be made: who took a picture away may not know that its film needs it. */
export function WordFilmsWarning({ place }: { place: Place }) {
  const { t, language } = useTranslation();
  const names = useFilmState(place)?.media.ofWords ?? [];
  if (names.length === 0) return null;
  return (
    <Notice tone="warning">{t('chat.canvasReady.ofWords', { names: quoteNames(names, language) })}</Notice>
  );
}
