import { textOf } from '../json';
import type { StoryboardShot } from '../storyboard/StoryboardShot';
import {
  completeLocation,
  type LocationTimeVariant,
  type SeriesCharacter,
  type SeriesLocation,
} from './cast';
import { resolveCharacterProfile } from './characterProfile';

export interface Cast {
  characters: readonly SeriesCharacter[];
  locations: readonly SeriesLocation[];
}

/** Somebody, or a place, that a shot shows. */
export interface SeenInShot {
  id: string;
  name: string;
  /** The reference picture, as soon as there is one. */
  pictureUrl?: string;
  /** It is being made, perhaps anew. */
  isComing: boolean;
}

/**
 * Whom and what each shot of a storyboard shows, by its id: first the people, then the place. A row that names nobody is
 * read for the names in its text, and one without a place plays where the row before does.
 */
export function findCastInShots(
  shots: readonly StoryboardShot[],
  { characters, locations }: Cast,
): Map<string, SeenInShot[]> {
  // The narrator is never seen.
  const people = characters.filter(({ isSystem }) => !isSystem);
  const places = locations.map(completeLocation);
  const findPeople = finderOf(people, 'characterRef');
  const findPlaces = finderOf(places, 'locationRef');
  let place: SeriesLocation | undefined;
  let light: LocationTimeVariant | undefined;
  return new Map(
    shots.map((shot) => {
      const seen = findPeople(shot).map((character) => ({
        id: character.id,
        name: resolveCharacterProfile(character).name,
        pictureUrl: character.anchorImageUrl,
        isComing: character.anchorStatus === 'generating',
      }));
      const [named] = findPlaces(shot);
      if (named || refOf(shot, 'locationRef')) {
        place = named;
        light = undefined;
      }
      light = place?.timeVariants.find((variant) => isInLight(shot, variant)) ?? light;
      return [shot.id, place ? [...seen, seePlace(place, light)] : seen];
    }),
  );
}

function isInLight(shot: StoryboardShot, { id, label }: LocationTimeVariant): boolean {
  const text = `${refOf(shot, 'locationRef')} ${sightOf(shot)}`.normalize().toLowerCase();
  return [id, label].some((name) => placesOf(name.normalize().toLowerCase(), text).length > 0);
}

/** In the wanted light, or in the first that is finished. */
function seePlace({ id, name, timeVariants }: SeriesLocation, wanted?: LocationTimeVariant): SeenInShot {
  const isComing = wanted?.anchorStatus === 'generating';
  const light = isComing || wanted?.anchorImageUrl ? wanted : timeVariants.find((one) => one.anchorImageUrl);
  return { id, name, pictureUrl: light?.anchorImageUrl, isComing };
}

type RefField = 'characterRef' | 'locationRef';

/** Agents also write lists. "" leaves the question open, and any sign such as "—" answers it. */
function refOf({ customFields }: StoryboardShot, field: RefField): string {
  return [customFields[field]]
    .flat()
    .flatMap((ref) => textOf(ref)?.trim() || [])
    .join(', ');
}

const sightOf = ({ scene, description }: StoryboardShot) => `${scene}\n${description}`;

/** Finds the ids of all whom a text such as the name of a node means. */
export function castInLabels({ characters, locations }: Cast): (text: string) => string[] {
  const names = listNames([...characters, ...locations.map(completeLocation)], true);
  return (text) => findNames(text.toLowerCase(), names).map(({ id }) => id);
}

/** Who of these is named in a text, in its order. */
export function findNamed<Member extends { id: string; name: string }>(
  text: string,
  members: readonly Member[],
): Member[] {
  return findNames(text, listNames(members, false));
}

function finderOf<Member extends { id: string; name: string }>(
  members: readonly Member[],
  field: RefField,
): (shot: StoryboardShot) => Member[] {
  const [inRefs, inText] = [listNames(members, true), listNames(members, false)];
  return (shot) => {
    const refs = refOf(shot, field);
    return refs ? findNames(refs.toLowerCase(), inRefs) : findNames(sightOf(shot), inText);
  };
}

interface Name<Member> {
  member: Member;
  name: string;
}

/** The longest first. Who was renamed has the old name in older shots, unless it is somebody else's now. */
function listNames<Member extends { id: string; name: string; formerNames?: string[] }>(
  members: readonly Member[],
  isRef: boolean,
): Name<Member>[] {
  const shorten = (name: string) => name.split(/[(（]/)[0]!.trim();
  const taken = new Set(members.map(({ name }) => shorten(name)));
  return members
    .flatMap((member) => {
      const former = (member.formerNames ?? []).map(shorten).filter((name) => !taken.has(name));
      const short = [shorten(member.name), ...former];
      if (isRef)
        return [String(member.id), member.name, ...short].map((name) => ({
          member,
          name: name.toLowerCase(),
        }));
      // "Will" is somebody, and "will" is not; a single sign stands in many words.
      return short.flatMap((name) => (name.length > 1 ? { member, name } : []));
    })
    .map(({ member, name }) => ({ member, name: name.normalize().trim() }))
    .sort((one, other) => other.name.length - one.name.length);
}

/** In the order of the text. A long name is no second one for whoever has a part of it. */
function findNames<Member>(text: string, names: readonly Name<Member>[]): Member[] {
  const found = new Map<Member, number>();
  // Some programs write "é" as two signs.
  let left = text.normalize();
  for (const { member, name } of names) {
    for (const at of placesOf(name, left)) {
      found.set(member, Math.min(at, found.get(member) ?? at));
      left = left.slice(0, at) + ' '.repeat(name.length) + left.slice(at + name.length);
    }
  }
  return [...found].sort(([, one], [, other]) => one - other).map(([member]) => member);
}

const HAN = /\p{Script=Han}/u;
const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}ー]/u;
const HANGUL = /\p{Script=Hangul}/u;
const LETTER = /[\p{L}\p{N}_-]/u;
/** What Korean writes behind a name, without a gap. */
const PARTICLES =
  /^이?(가|은|는|을|를|의|에게서?|에서?|와|과|도|만|으?로|한테|께서?|까지|부터|이?랑|하고|처럼|보다|아|야)?(?![\p{L}\p{N}])/u;

/** Where a name stands for itself. Chinese and Japanese have no gaps between words; ids go on in any letter. */
function placesOf(name: string, text: string): number[] {
  if (!name) return [];
  const isId = /^(char|loc)-/.test(name);
  const places: number[] = [];
  for (let at = text.indexOf(name); at >= 0; at = text.indexOf(name, at + name.length)) {
    const end = at + name.length;
    /** Whether the word goes on beyond the name at one of its ends. */
    const goesOn = (inside: string, outside: string, border: number) => {
      if (!LETTER.test(outside)) return false;
      if (isId) return !(!HAN.test(inside) && HAN.test(outside));
      if (HAN.test(inside) || HAN.test(outside)) return false;
      if (KANA.test(inside)) return !isBetweenWords(text, border);
      if (HANGUL.test(inside) && border === end) return !PARTICLES.test(text.slice(end));
      return !KANA.test(outside);
    };
    if (!goesOn(name[0]!, text.charAt(at - 1), at) && !goesOn(name.at(-1)!, text.charAt(end), end))
      places.push(at);
  }
  return places;
}

const japanese = new Intl.Segmenter('ja', { granularity: 'word' });

function isBetweenWords(text: string, border: number): boolean {
  return japanese.segment(text).containing(border)?.index === border;
}
