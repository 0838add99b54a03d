/*
 * Checks that refusals for length are told from other errors, and that their wording yields a
 * limit in locally estimated tokens, kept per endpoint.
 */
import { expect, test } from 'vitest';
import { GatewayError } from './errors';
import { isTooLong, longestRequest, noteTooLong } from './lengthLimits';

const refusal = (message: string, status = 400) =>
  new GatewayError(`Model gateway answered HTTP ${status}: ${message}`, { passing: status === 429, status });

// A limit of 65536 with 80000 counted for an estimated 40000 gives ratio 2, so 65536 * 7/8 / 2 =
// 28672. Without numbers, 30000 is assumed at ratio 1, hence 26250.
test.each([
  [
    "This model's maximum context length is 65536 tokens. However, your messages resulted in 80000 tokens. (request id: 2027010312345678901)",
    28_672,
  ],
  [
    "This model's maximum context length is 65,536 tokens. However, you requested 80,000 tokens (71,808 in the messages, 8,192 in the completion).",
    28_672,
  ],
  ['prompt is too long: 80000 tokens > 65536 maximum', 28_672],
  ['The input token count (80000) exceeds the maximum number of tokens allowed (65536).', 28_672],
  ['Range of input length should be [1, 98304]', 31_818],
  ['输入内容过长', 26_250],
])('%s', (message, most) => {
  const endpoint = { id: message, url: 'https://gateway.example/v1', apiKey: '' };
  const error = refusal(message);
  expect(isTooLong(error)).toBe(true);
  noteTooLong(endpoint, error, 40_000);
  // Precision -1 tolerates a difference below 5, as 31,818 is rounded.
  expect(longestRequest(endpoint)).toBeCloseTo(most, -1);
  expect(longestRequest({ ...endpoint, id: 'another' })).toBeUndefined();
});

test('a request that is too large for what stands before the model is too long, too', () => {
  expect(isTooLong(refusal('Request Entity Too Large', 413))).toBe(true);
});

// The limit per minute is ruled out by its words before status 413 counts, the 429 because it is
// passing.
test.each([
  refusal('Invalid value for "temperature"'),
  refusal('Request too large: limit 30000 tokens per minute, requested 40000', 413),
  refusal('Your request exceeds the quota of this key'),
  refusal('maximum context length is 65536 tokens', 429),
  new Error('The context length is 65536'),
])('%s is about something else', (error) => {
  expect(isTooLong(error)).toBe(false);
});
