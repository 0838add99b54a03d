import { AudioLines, Film, Image, type LucideIcon, Mic, Music, Type } from 'lucide-react';
import type { MediumName, ShotSummary } from '../../../common/canvas';
import { useTranslation } from '../../language';
import './ShotList.css';

const SIGNS: Record<MediumName, { Icon: LucideIcon; sense: string }> = {
  picture: { Icon: Image, sense: 'tl-sense--seen' },
  film: { Icon: Film, sense: 'tl-sense--seen' },
  voice: { Icon: Mic, sense: 'tl-sense--heard' },
  sound: { Icon: AudioLines, sense: 'tl-sense--heard' },
  music: { Icon: Music, sense: 'tl-sense--heard' },
  text: { Icon: Type, sense: 'tl-sense--words' },
};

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
          <span className="shot-list__media">{makes.length > 0 ? <Media makes={makes} /> : '—'}</span>
        </li>
      ))}
    </ol>
  );
}

function Media({ makes }: Pick<ShotSummary, 'makes'>) {
  const { t } = useTranslation();
  return [...new Set(makes)].map((name) => {
    const { Icon, sense } = SIGNS[name];
    const count = makes.filter((one) => one === name).length;
    return (
      <span key={name} className={sense}>
        <Icon size={14} aria-hidden />
        {t(`chat.shots.${name}`)}
        {count > 1 && ` ×${count}`}
      </span>
    );
  });
}
