import { isPlainObject, oneOf, presentFields } from '../json';

const ANCHOR_STATUSES = ['missing', 'generating', 'ready', 'failed'] as const;
const CHARACTER_ROLES = ['lead', 'supporting', 'antagonist', 'minor'] as const;

export type AnchorStatus = (typeof ANCHOR_STATUSES)[number];
export type CharacterRole = (typeof CHARACTER_ROLES)[number];

/** One file characters/<id>.json. */
export interface SeriesCharacter {
  id: string;
  name: string;
  /** What older texts call him. */
  formerNames?: string[];
  role: CharacterRole;
  age?: string;
  identity?: string;
  gender?: string;
  /** Must stay the same in every shot. */
  fixedTraits: string[];
  forbiddenChanges: string[];
  /** The reference portrait, an asset URL. */
  anchorImageUrl?: string;
  anchorStatus: AnchorStatus;
  /** Written by the user or an agent; without one the prompt is built from the look of the series and the traits. */
  anchorPrompt?: string;
  /** Tells a prompt that a user has typed from one that earlier versions have built and kept. */
  anchorPromptSource?: 'user';
  /** Only on the narrator. */
  isSystem?: true;
  referenceAudioSource?: 'voice' | 'manual';
  /** The voice reference, an asset URL. */
  referenceAudioUrl?: string;
  sourceVoiceId?: string;
  voiceStatus: 'ready' | 'missing';
  updatedAt: string;
}

/** One file locations/<id>.json. */
export interface SeriesLocation {
  id: string;
  name: string;
  formerNames?: string[];
  fixedTraits: string[];
  timeVariants: LocationTimeVariant[];
  updatedAt: string;
}

/** A place by day or by night: each has its own reference picture. */
export interface LocationTimeVariant {
  id: string;
  label: string;
  anchorStatus: AnchorStatus;
  anchorImageUrl?: string;
}

/** The voice-over of a short drama: it has a voice and is never seen. */
export const NARRATOR_CHARACTER_ID = 'char-narrator';

export function buildSeriesCharacter(
  id: string,
  name: string,
  role: CharacterRole | undefined,
  now: string,
): SeriesCharacter {
  return normalizeCharacter({ id, name, role, updatedAt: now });
}

export function buildNarratorCharacter(now: string, name: string): SeriesCharacter {
  return normalizeCharacter({ id: NARRATOR_CHARACTER_ID, name, role: 'minor', updatedAt: now });
}

/**
 * The form in which characters are written and read: known fields only, in a fixed order, none without a value. What an
 * agent or a hand wrote into one that is nothing of its kind counts as not written.
 */
export function normalizeCharacter(
  input: Partial<Omit<SeriesCharacter, 'isSystem'>> & { id: string },
): SeriesCharacter {
  const hasAudio =
    typeof input.referenceAudioUrl === 'string' && input.referenceAudioUrl.startsWith('asset://');
  const fromCatalog = hasAudio && input.referenceAudioSource === 'voice';
  return presentFields<SeriesCharacter>({
    id: input.id,
    name: textOf(input.name)?.trim() || input.id,
    formerNames: formerNamesOf(input),
    role: oneOf(CHARACTER_ROLES, input.role) ?? 'lead',
    age: textOf(input.age),
    identity: textOf(input.identity),
    gender: textOf(input.gender),
    fixedTraits: traitsOf(input.fixedTraits),
    forbiddenChanges: traitsOf(input.forbiddenChanges),
    anchorImageUrl: addressOf(input.anchorImageUrl),
    anchorStatus: oneOf(ANCHOR_STATUSES, input.anchorStatus) ?? 'missing',
    anchorPrompt: textOf(input.anchorPrompt),
    anchorPromptSource: textOf(input.anchorPrompt) ? oneOf(['user'], input.anchorPromptSource) : undefined,
    isSystem: input.id === NARRATOR_CHARACTER_ID || undefined,
    referenceAudioSource: hasAudio ? oneOf(['voice', 'manual'], input.referenceAudioSource) : undefined,
    referenceAudioUrl: hasAudio ? input.referenceAudioUrl : undefined,
    sourceVoiceId: fromCatalog ? textOf(input.sourceVoiceId) : undefined,
    voiceStatus: hasAudio && input.voiceStatus === 'ready' ? 'ready' : 'missing',
    updatedAt: textOf(input.updatedAt) ?? new Date().toISOString(),
  });
}

/** Those of a card and of the one that it replaces, for whoever reads older texts; nothing without any. */
export function formerNamesOf(
  { name, formerNames }: { name?: unknown; formerNames?: unknown },
  before: { name?: unknown; formerNames?: unknown } = {},
): string[] | undefined {
  const given = [before.formerNames, before.name, formerNames].flat();
  const names = new Set(given.flatMap((one) => textOf(one)?.trim() || []));
  names.delete(textOf(name)?.trim() ?? '');
  // Without a name of its own a card bears its id.
  for (const one of names) if (/^(char|loc)-/.test(one)) names.delete(one);
  return names.size > 0 ? [...names] : undefined;
}

/** Agents also write a single trait without its list, or `{"hair": "short"}`. */
function traitsOf(written: unknown): string[] {
  if (Array.isArray(written)) return written.map(wordsOf).filter(Boolean);
  if (!isPlainObject(written)) return [wordsOf(written)].filter(Boolean);
  return Object.entries(written).flatMap(([name, value]) => wordsOf({ [name]: value }) || []);
}

/** "hair: short, eyes: brown" */
function wordsOf(trait: unknown): string {
  if (Array.isArray(trait)) return trait.map(wordsOf).filter(Boolean).join(', ');
  if (!isPlainObject(trait)) return textOf(trait) ?? '';
  return Object.entries(trait)
    .map(([name, value]) => [name, wordsOf(value)])
    .flatMap(([name, words]) => (words ? `${name}: ${words}` : []))
    .join(', ');
}

/** Agents write 28 without quotes, too. */
function textOf(value: unknown): string | undefined {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;
}

function addressOf(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

/** A location as agents may have written it, with all that is needed to show it. */
export function completeLocation(stored: SeriesLocation): SeriesLocation {
  const { formerNames: _, ...others } = stored;
  const { id, name, fixedTraits, timeVariants, updatedAt } = others;
  const formerNames = formerNamesOf(stored);
  const written: unknown[] = Array.isArray(timeVariants) ? timeVariants : [];
  const variants: LocationTimeVariant[] = [];
  for (const variant of written.flatMap((one) => completeTimeVariant(one) ?? [])) {
    let { id } = variant;
    // Each has a picture of its own, which is known by the id.
    for (let count = 2; variants.some((other) => other.id === id); count++) id = `${variant.id}-${count}`;
    variants.push({ ...variant, id });
  }
  return {
    ...others,
    name: textOf(name)?.trim() || String(id),
    ...(formerNames && { formerNames }),
    fixedTraits: traitsOf(fixedTraits),
    // Without any a place would be seen nowhere.
    timeVariants: variants.length > 0 ? variants : [buildTimeVariant(DEFAULT_TIME)],
    updatedAt: textOf(updatedAt) ?? '',
  };
}

/** Agents also write the label alone, or leave the id out. */
function completeTimeVariant(written: unknown): LocationTimeVariant | undefined {
  const variant: Partial<LocationTimeVariant> = isPlainObject(written) ? written : { label: textOf(written) };
  const label = textOf(variant.label)?.trim() || textOf(variant.id);
  if (!label) return undefined;
  const { id, anchorStatus } = buildTimeVariant(label);
  const { anchorImageUrl, ...others } = variant;
  const picture = addressOf(anchorImageUrl);
  return {
    ...others,
    id: textOf(variant.id) || id,
    label,
    anchorStatus: oneOf(ANCHOR_STATUSES, variant.anchorStatus) ?? anchorStatus,
    ...(picture !== undefined && { anchorImageUrl: picture }),
  };
}

const DEFAULT_TIME = 'day';

/** As the user reads it: the time that every new place begins with has a word in his language. */
export function timeOfPlace({ label }: LocationTimeVariant, t: (key: string) => string): string {
  return label === DEFAULT_TIME ? t('shortDrama.locations.day') : label;
}

function buildTimeVariant(label: string): LocationTimeVariant {
  // The id becomes part of a file's name.
  return {
    id: label.toLowerCase().replace(/[\s/\\:*?"<>|]+/g, '-'),
    label,
    anchorStatus: 'missing',
  };
}

export function buildSeriesLocation(
  id: string,
  name: string,
  timeVariantLabels: readonly string[] | undefined,
  now: string,
): SeriesLocation {
  return {
    id,
    name,
    fixedTraits: [],
    timeVariants: (timeVariantLabels ?? [DEFAULT_TIME]).map(buildTimeVariant),
    updatedAt: now,
  };
}
