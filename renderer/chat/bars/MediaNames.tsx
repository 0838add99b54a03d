/*
 * Turns a list of media into one labelled sign for each kind in it. SIGNS gives the icon and the
 * class for the sense, and the number of repeats is told from two upwards.
 */
import { AudioLines, Film, Image, type LucideIcon, Mic, Music, Type } from 'lucide-react';
import type { MediumName } from '../../../common/canvas';
import { useTranslation } from '../../language';
import './MediaNames.css';

/**
 * Typed as a Record over MediumName, so a new kind does not compile until it has a sign here.
 */
const SIGNS: Record<MediumName, { Icon: LucideIcon; sense: string }> = {
  picture: { Icon: Image, sense: 'tl-sense--seen' },
  film: { Icon: Film, sense: 'tl-sense--seen' },
  voice: { Icon: Mic, sense: 'tl-sense--heard' },
  sound: { Icon: AudioLines, sense: 'tl-sense--heard' },
  music: { Icon: Music, sense: 'tl-sense--heard' },
  audio: { Icon: AudioLines, sense: 'tl-sense--heard' },
  text: { Icon: Type, sense: 'tl-sense--words' },
};

/** Media by their kinds, each with its sign and how many of them there are. */
export function MediaNames({ media }: { media: readonly MediumName[] }) {
  const { t } = useTranslation();
  // A Set keeps the order of first appearance: picture, voice, picture becomes picture ×2, then
  // voice.
  return [...new Set(media)].map((name) => {
    const { Icon, sense } = SIGNS[name];
    const count = media.filter((one) => one === name).length;
    return (
      <span key={name} className={sense}>
        <Icon size={14} aria-hidden />
        {t(`chat.shots.${name}`)}
        {count > 1 && ` ×${count}`}
      </span>
    );
  });
}
