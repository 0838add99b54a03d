import { resolveVideoSize, type VisualSpec } from '../visualSpec';
import type { CharacterRole, LocationTimeVariant, SeriesCharacter, SeriesLocation } from './cast';
import { resolveCharacterProfile } from './characterProfile';

/** What a prompt takes from the look of the series. */
type Look = Pick<VisualSpec, 'promptAnchor' | 'aspectRatio'>;

const ANCHOR_VISUAL_SPEC_DEFAULTS: Look = {
  promptAnchor: 'Consistent cinematic visual style',
  aspectRatio: '9:16',
};

const CHARACTER_ROLE_PHRASES: Record<CharacterRole, string> = {
  lead: 'lead character',
  supporting: 'supporting character',
  antagonist: 'antagonist',
  minor: 'minor character',
};

/** The opening of prompts from before the reference sheets. */
const LEGACY_CHARACTER_ANCHOR_PROMPTS = [
  'Character portrait, half-body, front slight angle, plain background.',
];

const SHEET = [
  'Character reference sheet on a clean white background, even studio lighting.',
  'Layout: top large half-body bust portrait facing forward; bottom row three full-body turnaround views of the same character — front, side, and back — standing neutrally.',
  'Keep identical face, hair, costume, and proportions across every panel.',
];

/** Begins the line on what stays as it is; earlier versions had another word. */
const UNCHANGING = 'Must not change: ';
const OLD_UNCHANGING = 'Forbidden: ';

/** Goes with an order that takes the present picture along: what is to change would be copied from it, too. */
const KEEP_FACE =
  '\nThe first reference image shows this character before a change: keep the face; where image and text differ, follow the text.';

/** The prompt of a character's reference sheet, in the look of the series. */
export function buildCharacterAnchorPrompt(character: SeriesCharacter, spec: Look | null): string {
  const { promptAnchor, aspectRatio } = resolveAnchorVisualSpec(spec);
  const traits = joinFilled(character.fixedTraits);
  const forbidden = joinFilled(character.forbiddenChanges);
  return [
    promptAnchor,
    ...SHEET,
    `Character: ${resolveCharacterProfile(character).name}, ${describeCharacterForAnchor(character)}.`,
    ...(traits ? [`Fixed traits (verbatim): ${traits}.`] : []),
    ...(forbidden ? [`${UNCHANGING}${forbidden}.`] : []),
    `Aspect: ${aspectRatio}.`,
    'No text, no watermark.',
  ].join('\n');
}

/** The prompt of a place without people, in the light of one time of day. */
export function buildLocationAnchorPrompt(
  location: SeriesLocation,
  variant: LocationTimeVariant,
  spec: Look | null,
): string {
  const { promptAnchor, aspectRatio } = resolveAnchorVisualSpec(spec);
  const traits = joinFilled(location.fixedTraits);
  return [
    promptAnchor,
    'Empty establishing shot, no people.',
    `Location: ${location.name}.`,
    ...(traits ? [`Fixed traits: ${traits}.`] : []),
    `Time variant: ${variant.label}.`,
    `Aspect: ${aspectRatio}.`,
  ].join('\n');
}

/** A place fills the frame of the series, as its shots do. */
export function locationAnchorSize(spec: Look | null): string {
  return resolveVideoSize('720p', resolveAnchorVisualSpec(spec).aspectRatio).size;
}

/** The prompt that is sent: the typed one, the character's own, or one that is built anew. */
export function resolveCharacterAnchorPrompt(
  character: SeriesCharacter,
  spec: Look | null,
  override?: string,
): string {
  const typed = override?.trim();
  const own = typed ? !isLegacyCharacterAnchorPrompt(typed) && typed : ownAnchorPrompt(character);
  return own || buildCharacterAnchorPrompt(character, spec);
}

export function keepFace(prompt: string): string {
  return prompt + KEEP_FACE;
}

/** The prompt behind an order, as it would be written today. */
export function promptOfAnchorOrder(ordered: string): string {
  return ordered.replace(KEEP_FACE, '').replace(`\n${OLD_UNCHANGING}`, `\n${UNCHANGING}`);
}

export function resolveLocationAnchorPrompt(
  location: SeriesLocation,
  variant: LocationTimeVariant,
  spec: Look | null,
  override?: string,
): string {
  return override?.trim() || buildLocationAnchorPrompt(location, variant, spec);
}

/**
 * The prompt that a user or an agent has written for a character. Earlier versions also kept the built prompt of the
 * last picture, which would hold on to an old look.
 */
export function ownAnchorPrompt(character: SeriesCharacter): string | undefined {
  const { anchorPrompt = '', anchorPromptSource } = character;
  const prompt = anchorPrompt.trim();
  if (!prompt || isLegacyCharacterAnchorPrompt(prompt)) return undefined;
  return anchorPromptSource === 'user' || !BUILT.test(prompt) ? prompt : undefined;
}

export function isLegacyCharacterAnchorPrompt(prompt: string): boolean {
  return LEGACY_CHARACTER_ANCHOR_PROMPTS.some((phrase) => prompt.includes(phrase));
}

/** A built prompt of whatever look and traits. */
const BUILT = new RegExp(
  [
    ...SHEET.map((line) => line.replace(/[.]/g, '\\.')),
    'Character: [^\\n]*',
    `(?:Fixed traits \\(verbatim\\): [^\\n]*\\n)?(?:(?:${OLD_UNCHANGING}|${UNCHANGING})[^\\n]*\\n)?Aspect: [\\d:]+\\.`,
    'No text, no watermark\\.$',
  ].join('\\n'),
);

/** "28-year-old female lead character (CEO)" */
function describeCharacterForAnchor(character: SeriesCharacter): string {
  const { age, gender, role, identity } = resolveCharacterProfile(character);
  return [
    age?.replace(/^(\d{1,3})\s*岁?$/, '$1-year-old'),
    gender,
    CHARACTER_ROLE_PHRASES[role],
    identity && `(${identity})`,
  ]
    .filter(Boolean)
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim();
}

function resolveAnchorVisualSpec(spec: Look | null): Look {
  return {
    promptAnchor: spec?.promptAnchor.trim() || ANCHOR_VISUAL_SPEC_DEFAULTS.promptAnchor,
    aspectRatio: spec?.aspectRatio ?? ANCHOR_VISUAL_SPEC_DEFAULTS.aspectRatio,
  };
}

/** Agents may have written a single one, or none. */
function joinFilled(texts: readonly string[] | string | undefined): string {
  return [texts ?? []]
    .flat()
    .map((text) => String(text).trim())
    .filter(Boolean)
    .join(', ');
}
