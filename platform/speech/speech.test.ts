import { mkdirSync, mkdtempSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  checkSpeechModel,
  MIN_ASR_MODEL_BYTES,
  mergeChunkWords,
  SENSE_VOICE_MODEL_DIR_NAME,
  textOfWords,
} from '.';
import { toAsrResult } from './openRecogniser';

test('the model is found directly or in its unpacked archive, and not while it is incomplete', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'speech-'));
  expect(await checkSpeechModel(folder)).toMatchObject({
    ready: false,
    error: expect.stringContaining('ENOENT'),
  });
  const unpacked = join(folder, SENSE_VOICE_MODEL_DIR_NAME);
  mkdirSync(unpacked);
  writeFileSync(join(unpacked, 'tokens.txt'), '');
  const model = join(unpacked, 'model.int8.onnx');
  writeFileSync(model, '');
  truncateSync(model, MIN_ASR_MODEL_BYTES - 1);
  expect(await checkSpeechModel(folder)).toEqual({
    ready: false,
    error: 'model.int8.onnx appears incomplete',
  });
  truncateSync(model, MIN_ASR_MODEL_BYTES);
  expect(await checkSpeechModel(folder)).toEqual({ ready: true, resolvedModelPath: unpacked });
  expect(await checkSpeechModel(unpacked)).toEqual({ ready: true, resolvedModelPath: unpacked });
});

test('a word in the overlap of two chunks is kept once, others of the same text as often as they are said', () => {
  const word = (start: number) => ({ word: '好', start, end: start + 0.2 });
  const merged = mergeChunkWords(
    [
      { offset: 0, words: [word(10), word(10.4), word(59.1)] },
      { offset: 58, words: [word(1), word(2.2), word(3.5)] },
    ],
    2,
  );
  expect(merged.map(({ start }) => start)).toEqual([10, 10.4, 59.1, 60.2, 61.5]);
});

test('words heard in pieces come whole, and their text has spaces where the language has them', () => {
  const tokens = [' two', ' chief', 'tains', '，', '你', '好', ' 3', '.', '5', 'D', '.', ' Yes'];
  const { words } = toAsrResult({ tokens, timestamps: tokens.map((_, index) => index) });
  const merged = mergeChunkWords([{ offset: 58, words }], 2);
  expect(merged.map(({ word }) => word)).toEqual([
    ...['two', 'chieftains', '，', '你', '好'],
    ...['3', '.5D', '.', 'Yes'],
  ]);
  expect(merged[1]).toMatchObject({ start: 59, end: 60.2 });
  expect(textOfWords(merged)).toBe('two chieftains，你好 3.5D. Yes');
});

test('blank tokens and tokens without a time are no words', () => {
  const heard = {
    text: ' 你 好 ',
    tokens: ['你', ' ', '好', '!'],
    timestamps: [0.5, 0.6, 1],
    durations: [0.3],
  };
  expect(toAsrResult(heard)).toEqual({
    text: '你 好',
    words: [
      { word: '你', start: 0.5, end: 0.8 },
      { word: '好', start: 1, end: 1.2 },
    ],
  });
});
