/*
 * Pins down how a dialogue script and its cast belong together: which lines count as spoken, which
 * casts are refused, and what joining or leaving does to both. The cases share one cast of three,
 * numbered 1 to 3, and pass it to the functions as it is, so a function that changed its input
 * would upset the cases after it.
 */
import { expect, test } from 'vitest';
import {
  addDialogueCastMember,
  multiDialogueOrderOf,
  parseDialogueScript,
  removeDialogueCastMember,
  validateMultiDialogue,
} from '.';

/**
 * The id also serves as the name and gives the voice its path; a case about a missing voice passes
 * a blank one instead.
 */
const member = (
  characterId: string,
  speakerIndex: number,
  referenceAudioUrl = `asset://p/${characterId}.wav`,
) => ({
  characterId,
  name: characterId,
  speakerIndex,
  referenceAudioUrl,
});
const three = [member('a', 1), member('b', 2), member('c', 3)];

test('only tagged lines are spoken', () => {
  // Each refused line breaks the tag in one way: a digit above 8, a capital letter, no brackets,
  // two digits. A tag without words is still a spoken line, with empty text.
  const script = '  [s1]  Hello  \r\n[s9] no\n[S1] no\ns1: no\n[s12] no\n\n[s2]';
  expect(parseDialogueScript(script)).toEqual([
    { speakerIndex: 1, line: 'Hello' },
    { speakerIndex: 2, line: '' },
  ]);
});

// The rows follow the order of the checks, and each cast passes the checks before its own. "[s9]"
// is no tag at all, so it ends as an empty script and not as a speaker out of range. The last row
// shows that the speakers may start in any order.
test.each([
  [[], '[s1] hi', 'cast_empty'],
  [Array.from({ length: 9 }, (_, index) => member(`${index}`, index + 1)), '[s1] hi', 'cast_too_many'],
  [[member('a', 2)], '[s2] hi', 'cast_index_mismatch'],
  [[member('a', 1, ' ')], '[s1] hi', 'cast_missing_audio'],
  [three, '[s9] hi', 'script_empty'],
  [three.slice(0, 2), '[s1] hi\n[s3] hi', 'speaker_out_of_range'],
  [three.slice(0, 2), '[s1] hi', 'speaker_hole_or_unused_cast'],
  [three.slice(0, 2), '[s2] hi\n[s1] hi', undefined],
])('a dialogue is refused with its first fault', (cast, scriptText, error) => {
  expect(validateMultiDialogue({ cast, scriptText })).toEqual(error ? { ok: false, error } : { ok: true });
});

test('whoever leaves takes the lines along, and the others close up', () => {
  const script = 'Scene\r\n  [s3] hi  \n[s2] bye\n[s5] who?\n \n[s1] end\n\n';
  // With b gone, c moves from 3 to 2 and so does its tag. Nobody in the cast has number 5, so that
  // line goes too, while the blank line in the middle stays.
  const left = removeDialogueCastMember(three, script, 'b');
  expect(left).toEqual({
    cast: [member('a', 1), { ...member('c', 3), speakerIndex: 2 }],
    scriptText: 'Scene\n  [s2] hi\n \n[s1] end',
  });
  // Without a match even the "\r\n" of the script is left alone.
  expect(removeDialogueCastMember(three, script, 'x')).toEqual({ cast: three, scriptText: script });
});

test('nobody joins twice, without a voice or as the ninth', () => {
  const full = Array.from({ length: 8 }, (_, index) => member(`${index}`, index + 1));
  const character = { id: 'new', name: 'New', referenceAudioUrl: 'asset://p/new.wav' };
  expect(addDialogueCastMember(full, character)).toEqual({ error: 'full' });
  expect(addDialogueCastMember(full, { ...character, referenceAudioUrl: '' })).toEqual({
    error: 'missing_audio',
  });
  // Membership is looked up before voice and room, so a known member of a full cast passes without
  // a voice.
  expect(addDialogueCastMember(full, { id: '4', name: '' })).toEqual({ cast: full, speakerIndex: 5 });
  expect(addDialogueCastMember(three, character)).toMatchObject({
    speakerIndex: 4,
    cast: [...three, { speakerIndex: 4 }],
  });
});

test('voices are ordered by the tags they belong to', () => {
  // The cast arrives as 3, 2, 1. The voice of c is listed although it says nothing, since ordering
  // does not check the dialogue.
  const order = multiDialogueOrderOf({ cast: three.toReversed(), scriptText: '\r\n[s1] a\r\n[s2] b ' });
  expect(order).toEqual({
    prompt: '[s1] a\n[s2] b',
    audioPaths: ['asset://p/a.wav', 'asset://p/b.wav', 'asset://p/c.wav'],
  });
});
