import type { ShotSummary } from '../../../common/canvas';
import { useTranslation } from '../../language';
import { MediaNames } from './MediaNames';
import './ShotList.css';

/** A canvas before its media are made: each shot, and what will be made for it. */
export function ShotList({ shots }: { shots: readonly ShotSummary[] }) {
  const { t } = useTranslation();
  return (
    <ol className="shot-list">
      {shots.map(({ title, seconds, makes }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: in the order of the film
        <li key={at}>
          <span className="shot-list__title">{title ?? t('chat.shots.wholeFilm')}</span>
          {seconds !== undefined && (
            <span className="shot-list__time tl-figures">{t('chat.shots.seconds', { count: seconds })}</span>
          )}
          <span className="media-names shot-list__media">
            {makes.length > 0 ? <MediaNames media={makes} /> : '—'}
          </span>
        </li>
      ))}
    </ol>
  );
}
