/*
 * Table tests for the draft helpers of the character editor. The first table lays typed edits over
 * the draft of a character and expects exactly the fields that go to the file; the second asks
 * whether a chosen recording differs from the stored one.
 */
import { expect, test } from 'vitest';
import { normalizeCharacter, type SeriesCharacter } from '../../../../common/series';
import {
  type CharacterDraft,
  changedProfile,
  isVoiceDraftDirty,
  toCharacterDraft,
  type VoiceDraft,
} from './characterDraft';

const character = (fields: Partial<SeriesCharacter>) =>
  normalizeCharacter({ id: 'char-lin', ...fields } as SeriesCharacter);

/**
 * Gender and identity stand only inside this name, so a changed name has to be written together
 * with both.
 */
const older = { name: '林晨（女主，霸总 - lead）' };
test.each<[Partial<SeriesCharacter>, Partial<CharacterDraft>, object]>([
  [{ name: '林' }, { name: ' 林 ' }, {}],
  [{ name: '林', age: '28' }, { age: ' ' }, { age: undefined }],
  [{ name: '林', identity: '店主' }, { name: '林晨' }, { name: '林晨' }],
  [{ name: '林', fixedTraits: ['长发 ', '痣'] }, { fixedTraits: '长发\n\n 痣\n' }, {}],
  [
    { name: '林', fixedTraits: ['长发', '痣'] },
    { fixedTraits: '短发\n痣\n' },
    { fixedTraits: ['短发', '痣'] },
  ],
  [{ name: '林', fixedTraits: ['长发'] }, { fixedTraits: ' ' }, { fixedTraits: [] }],
  // The name alone tells the rest: what is changed must not take the others with it, nor come back.
  [older, { age: '30' }, { age: '30' }],
  [older, { name: '林' }, { name: '林', identity: '女主，霸总', gender: 'female' }],
  [older, { identity: '' }, { name: '林晨', identity: undefined, gender: 'female' }],
])('of %j with %j only this is written', (fields, edits, written) => {
  // The strict comparison tells `{ age: undefined }` from `{}`: an age of ' ' trims to nothing and
  // must be written as a cleared field, not left out.
  const one = character(fields);
  expect(changedProfile(one, { ...toCharacterDraft(one), ...edits })).toStrictEqual(written);
});

const uploaded: Partial<SeriesCharacter> = {
  referenceAudioUrl: 'asset://p/audio/characters/char-lin.wav',
  referenceAudioSource: 'manual',
};
/**
 * The preview address 'u' differs from the stored one, yet the last row expects no change: library
 * voices are compared by id, here 'v1'.
 */
const library = { ...uploaded, referenceAudioSource: 'voice', sourceVoiceId: 'v1' } as const;
test.each<[string, Partial<SeriesCharacter>, VoiceDraft, boolean]>([
  ['nothing', uploaded, undefined, false],
  ['taking away', uploaded, 'clear', true],
  ['taking away none', {}, 'clear', false],
  ['another file', uploaded, { source: 'manual', sourcePath: 'asset://p/audio/b.wav' }, true],
  ['its own file', uploaded, { source: 'manual', sourcePath: uploaded.referenceAudioUrl! }, false],
  ['a library voice', uploaded, { source: 'voice', previewUrl: 'u', sourceVoiceId: 'v1' }, true],
  ['the same voice', library, { source: 'voice', previewUrl: 'u', sourceVoiceId: 'v1' }, false],
])('%s as a change of the voice', (_, fields, draft, isDirty) => {
  expect(isVoiceDraftDirty(character(fields), draft)).toBe(isDirty);
});
