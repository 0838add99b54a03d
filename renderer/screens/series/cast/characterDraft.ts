import { isSame } from '../../../../common/json';
import {
  type CharacterProfile,
  type ReferenceAudioImport,
  resolveCharacterProfile,
  type SeriesCharacter,
} from '../../../../common/series';

/** The profile as its fields show it. */
export interface CharacterDraft {
  name: string;
  age: string;
  gender: '' | NonNullable<CharacterProfile['gender']>;
  identity: string;
  role: CharacterProfile['role'];
  /** One a line. */
  fixedTraits: string;
}

const FIELDS = [
  'name',
  'age',
  'gender',
  'identity',
  'role',
  'fixedTraits',
] as const satisfies (keyof CharacterDraft)[];
/** An older name tells these as well. */
const TOLD_BY_NAME = ['name', 'gender', 'identity'] as const;

export function toCharacterDraft(character: SeriesCharacter): CharacterDraft {
  const { name, age = '', gender = '', identity = '', role } = resolveCharacterProfile(character);
  return { name, age, gender, identity, role, fixedTraits: character.fixedTraits.join('\n') };
}

/** As the file keeps it. */
function storedValue(draft: CharacterDraft, field: keyof CharacterDraft): string | string[] | undefined {
  const text = draft[field].trim();
  if (field === 'name') return text;
  if (field !== 'fixedTraits') return text || undefined;
  return text.split('\n').flatMap((line) => line.trim() || []);
}

/** What has to be written for a character to have this profile: its other fields may be changing meanwhile. */
export function changedProfile(character: SeriesCharacter, draft: CharacterDraft): Partial<SeriesCharacter> {
  const before = toCharacterDraft(character);
  const pick = (fields: readonly (keyof CharacterDraft)[]) =>
    Object.fromEntries(fields.map((field) => [field, storedValue(draft, field)]));
  const changes = pick(
    FIELDS.filter((field) => !isSame(storedValue(draft, field), storedValue(before, field))),
  );
  if (Object.keys(changes).length === 0) return {};
  const after = toCharacterDraft({ ...character, ...changes });
  const isTold = TOLD_BY_NAME.every((field) => after[field] === draft[field].trim());
  return isTold ? changes : { ...changes, ...pick(TOLD_BY_NAME) };
}

/** What the editor will do with the voice: nothing, take another recording, or take it away. */
export type VoiceDraft = ReferenceAudioImport | 'clear' | undefined;

/** The recording as it will be: its address and, of a library voice, the id. */
export function applyVoiceDraft(character: SeriesCharacter, draft: VoiceDraft) {
  if (draft === 'clear') return { url: '', isReady: false };
  if (draft?.source === 'voice') {
    return { url: draft.previewUrl, voiceId: draft.sourceVoiceId, isReady: true };
  }
  if (draft) return { url: draft.sourcePath, isReady: true };
  const { referenceAudioUrl = '', referenceAudioSource, sourceVoiceId, voiceStatus } = character;
  const voiceId = referenceAudioSource === 'voice' ? sourceVoiceId : undefined;
  return { url: referenceAudioUrl, voiceId, isReady: voiceStatus === 'ready' };
}

/** Any other recording is a change. */
export function isVoiceDraftDirty(character: SeriesCharacter, draft: VoiceDraft): boolean {
  if (!draft) return false;
  const { referenceAudioUrl, referenceAudioSource, sourceVoiceId } = character;
  if (draft === 'clear') return Boolean(referenceAudioUrl);
  if (draft.source === 'manual') return draft.sourcePath !== referenceAudioUrl;
  return referenceAudioSource !== 'voice' || sourceVoiceId !== draft.sourceVoiceId;
}
