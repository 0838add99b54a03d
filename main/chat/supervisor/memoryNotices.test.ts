/*
 * Sends five raw events through normalizing and merging together, and checks the single notice
 * that comes out.
 */
import { expect, test } from 'vitest';
import { coalesceOmActivationNotices, normalizeOmActivation } from './memoryNotices';

const at = '2026-01-01T00:00:00.000Z';

test('all that a run has condensed becomes one notice', () => {
  const notices = [
    {
      operationType: 'observation',
      messagesActivated: 3,
      tokensActivated: 1_200,
      observationTokens: 90,
      activatedAt: at,
    },
    { operationType: 'reflection', tokensActivated: 800, observationTokens: 50, activatedAt: at },
    { operationType: 'observation', messagesActivated: 0, tokensActivated: 0 },
    { operationType: 'observation', messagesActivated: 'many' },
    { operationType: 'guess', messagesActivated: 1 },
  ].flatMap((data) => normalizeOmActivation(data) ?? []);
  // Only the first two events survive: the others have nothing activated, a count that is no
  // number, and an unknown operation. Tokens are the larger of 1,200 and 800, while
  // observationTokens is the last notice's 50.
  expect(coalesceOmActivationNotices(notices)).toEqual({
    operationType: 'reflection',
    messagesActivated: 3,
    tokensActivated: 1_200,
    observationTokens: 50,
    activatedAt: at,
  });
});
