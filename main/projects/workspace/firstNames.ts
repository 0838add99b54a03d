import { buildNarratorCharacter, type SeriesCharacter } from '../../../common/series';
import { mainLanguage } from '../../requests';

/** For names that a project begins with, and that its viewers may read: its topic tells their language, or the window. */
function isWorkInChinese(topic = ''): boolean {
  return mainLanguage() === 'zh' || /\p{Script=Han}/u.test(topic);
}

export function buildNarrator(topic: string | undefined, now: string): SeriesCharacter {
  return buildNarratorCharacter(now, isWorkInChinese(topic) ? '旁白' : 'Narrator');
}
