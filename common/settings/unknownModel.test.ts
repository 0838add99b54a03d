/*
 * Feeds `saysModelIsUnknown` refusals in English and Chinese and expects `true`, `false` or
 * "perhaps". A second test bounds the time it spends on a very long input.
 */
import { expect, test } from 'vitest';
import { saysModelIsUnknown } from '.';

test.each<[string, ReturnType<typeof saysModelIsUnknown>]>([
  ["The model 'speech-1' does not exist or you do not have access to it.", true],
  ['The model `flux/pro:1.1` does not exist', true],
  ['model "qwen3" not found, try pulling it first', true],
  ['Refused model_not_found', true],
  ['Unknown model: film-1', true],
  ['film-1 is not a valid model ID', true],
  ['模型 film-1 不存在', true],
  ['模型不存在，请检查模型代码', true],
  ['No available channel for model film-1 under group default model_not_found', 'perhaps'],
  ['当前分组 default 下对于模型 film-1 无可用渠道', 'perhaps'],
  ['Model film-1: size 720x960 is not supported', false],
  ['Model film-1: the voice x does not exist', false],
  ['The file does not exist', false],
  ['Invalid model parameters', false],
])('%s: %s', (words, unknown) => {
  // Words of both kinds in one refusal give "perhaps", because the missing channel is tested
  // before `model_not_found`.
  expect(saysModelIsUnknown(words)).toBe(unknown);
});

test('a service that sends a page of blanks behind the word holds nobody up', () => {
  const start = performance.now();
  // A blank fits the first and last part of the name pattern, a colon the first and middle one, so
  // both overlaps are tried.
  for (const mark of [' ', ':']) expect(saysModelIsUnknown(`model${mark.repeat(300_000)}~`)).toBe(false);
  expect(performance.now() - start).toBeLessThan(2000);
});
