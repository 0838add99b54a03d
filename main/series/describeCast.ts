import { completeLocation, type SeriesCharacter, type SeriesLocation } from '../../common/series';
import { readProjectById } from '../projects';
import { readCast } from './cast';

/** Of a longer list the cards themselves tell. */
const MOST_CARDS = 24;

/**
 * For agents: who and what a series shows, with the pictures and voices there are. They would read a file for each else.
 * Who only leads the work needs no looks and addresses.
 */
export async function describeCast(projectId: string, { isBrief = false } = {}): Promise<string | undefined> {
  const { characters, locations } = await readCast(projectId);
  const list = <Card>(
    title: string,
    folder: string,
    cards: readonly Card[],
    tell: (card: Card) => string,
  ) => {
    const more = cards.length > MOST_CARDS ? [`- 其余 ${cards.length - MOST_CARDS} 个见 ${folder}/`] : [];
    return cards.length > 0
      ? [`${title}：`, ...cards.slice(0, MOST_CARDS).map((card) => `- ${tell(card)}`), ...more]
      : [];
  };
  const playbook = (await readProjectById(projectId))?.shortDramaProfile?.genrePlaybookId;
  const lines = [
    ...(playbook ? [`genrePlaybookId：${playbook}`] : []),
    ...list('角色', 'characters', characters, (one) => tellCharacter(one, isBrief)),
    ...list('场景', 'locations', locations.map(completeLocation), (one) => tellLocation(one, isBrief)),
  ];
  return lines.length > 0 ? lines.join('\n') : undefined;
}

function tellCharacter(character: SeriesCharacter, isBrief: boolean): string {
  const { id, age, gender, identity, fixedTraits, isSystem, anchorImageUrl, referenceAudioUrl } = character;
  const who = [`${id} ${tellName(character)}`, age, gender, identity].filter(Boolean).join('，');
  const looks = isBrief || fixedTraits.length === 0 ? '' : `：${fixedTraits.join('、')}`;
  const picture = isSystem ? undefined : tellMedium('锚点图', anchorImageUrl, isBrief);
  return [who + looks, picture, tellMedium('参考录音', referenceAudioUrl, isBrief)]
    .filter(Boolean)
    .join('；');
}

function tellLocation(location: SeriesLocation, isBrief: boolean): string {
  const { id, fixedTraits, timeVariants } = location;
  const looks = isBrief || fixedTraits.length === 0 ? '' : `：${fixedTraits.join('、')}`;
  const pictures = timeVariants.map(({ label, anchorImageUrl }) =>
    tellMedium(`${label} 的锚点图`, anchorImageUrl, isBrief),
  );
  return [`${id} ${tellName(location)}${looks}`, ...pictures].join('；');
}

/** Older texts of the series still have the name from before. */
function tellName({ name, formerNames = [] }: SeriesCharacter | SeriesLocation): string {
  return formerNames.length > 0 ? `${name}（原名${formerNames.join('、')}，一律写现名）` : name;
}

function tellMedium(what: string, address: string | undefined, isBrief: boolean): string {
  if (!address) return `没有${what}`;
  return isBrief ? `有${what}` : `${what} ${address}`;
}
