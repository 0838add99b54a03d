/*
 * Pins down how songs are treated on three paths: the check reports one code, the serializer
 * throws with every bad field named, and the draft cleaner clamps or drops values instead of
 * refusing. Model lookup is tested apart.
 */
import { expect, test } from 'vitest';
import {
  isAiMusicModelAvailable,
  sanitizeAiMusicDraft,
  serializeAiMusicRequest,
  validateAiMusicParams,
} from '.';

/**
 * Duration 240 and bpm 60 lie exactly on their bounds, so the unchanged song also proves that both
 * bounds are included.
 */
const song = {
  duration: 240,
  bpm: 60,
  timesignature: '4',
  language: 'instrumental',
  caption: ' a calm sea ',
  lyrics: '[Instrumental]',
};

// Rows with two faults fix the order of the checks: 241 seconds with bpm 0 reports the duration.
test.each([
  [{}, undefined],
  [{ duration: 241, bpm: 0 }, 'duration_out_of_range'],
  [{ bpm: '120' }, 'bpm_out_of_range'],
  [{ language: 'fr', timesignature: '5' }, 'language_invalid'],
  [{ timesignature: 4 }, 'timesignature_invalid'],
  [{ caption: ' ' }, 'caption_required'],
  [{ lyrics: ' ' }, 'lyrics_required'],
])('a song with %j is refused with %s', (changes, error) => {
  expect(validateAiMusicParams({ ...song, ...changes })).toEqual(error ? { ok: false, error } : { ok: true });
});

test('the order holds the song trimmed and in a fixed form, or names each field that is wrong', () => {
  expect(serializeAiMusicRequest({ nodeId: 'n', ...song })).toBe(
    '{"model":"ace-step-1.5","duration":240,"bpm":60,"timesignature":"4","language":"instrumental",' +
      '"caption":"a calm sea","lyrics":"[Instrumental]","tags":[]}',
  );
  // Not whole, one tag over the limit of 12, and below 0.
  const wrong = { ...song, duration: 180.5, tags: Array(13).fill('calm'), seed: -1 };
  expect(() => serializeAiMusicRequest(wrong)).toThrow(/duration.*tags.*seed/s);
});

test('of a model’s draft, what can be used stays within the bounds', () => {
  // 600 is clamped to 240 and 1.6 rounds to 2, but bpm is dropped because text is not converted to
  // a number.
  const draft = sanitizeAiMusicDraft({
    model: 'other',
    duration: 600,
    bpm: '120',
    timesignature: ' 3 ',
    language: 'EN',
    caption: ' ',
    tags: ['a', '', ' b '],
    seed: 1.6,
  });
  expect(draft).toEqual({ duration: 240, timesignature: '3', language: 'en', tags: ['a', 'b'], seed: 2 });
  expect(sanitizeAiMusicDraft('no song')).toEqual({});
});

test('the model is offered among the sounds, however it is written', () => {
  expect(isAiMusicModelAvailable([{ id: ' ACE-Step-1.5 ', type: 'sfx' }])).toBe(true);
  expect(isAiMusicModelAvailable([{ id: 'ace-step-1.5', type: 'tts' }])).toBe(false);
  expect(isAiMusicModelAvailable()).toBe(false);
});
