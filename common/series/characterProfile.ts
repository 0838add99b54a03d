import type { CharacterRole, SeriesCharacter } from './cast';

export const CHARACTER_ROLES = ['lead', 'supporting', 'antagonist', 'minor'] as const;

/** Who a character is, as people read it. */
export interface CharacterProfile {
  name: string;
  role: CharacterRole;
  age?: string;
  identity?: string;
  gender?: Gender;
}

type Gender = 'male' | 'female';

/**
 * Reads a profile out of the stored fields. Older characters have only a name, which tells the rest in parentheses:
 * "林晨（霸总 - lead）".
 */
export function resolveCharacterProfile(character: SeriesCharacter): CharacterProfile {
  const { id, role } = character;
  const label = character.name.trim() || id.replace(/^char-/, '').trim();
  const named = parseCharacterNameLabel(label);
  return {
    name: named.name || id,
    role,
    age: character.age?.trim() || undefined,
    identity: character.identity?.trim() || named.identity,
    gender:
      normalizeCharacterGender(character.gender) ??
      named.gender ??
      inferGenderFromText(character.identity ?? ''),
  };
}

function parseCharacterNameLabel(label: string): Pick<CharacterProfile, 'name' | 'identity' | 'gender'> {
  const [, name, inside] = /^([^(（]*)[(（](.*)[)）]$/s.exec(label) ?? [];
  if (name === undefined || inside === undefined) return { name: label, gender: inferGenderFromText(label) };
  const identity = inside.replace(/\s*[-–—]\s*(?:lead|supporting|antagonist|minor)\s*$/i, '').trim();
  return { name: name.trim(), identity: identity || undefined, gender: inferGenderFromText(identity) };
}

function normalizeCharacterGender(gender: string | undefined): Gender | undefined {
  if (gender === 'male' || gender === 'female') return gender;
  // Alone, these signs are in no doubt; in other texts they also stand for people around.
  const alone = { 男: 'male', 女: 'female' } as const;
  return alone[gender?.trim() as keyof typeof alone] ?? inferGenderFromText(gender ?? '');
}

function inferGenderFromText(text: string): Gender | undefined {
  if (/男主|男性|男生|少年|男人|\bmale\b/i.test(text)) return 'male';
  if (/女主|女性|女生|少女|女人|\bfemale\b/i.test(text)) return 'female';
  return undefined;
}

/** The part of an id that a name gives; `now` tells apart those of which nothing is left. */
export function slugifySeriesItemName(name: string, now = Date.now()): string {
  const slug = name
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9\u4e00-\u9fff]+/g, '-')
    .replace(/^-+|-+$/g, '');
  return slug || `item-${now}`;
}
