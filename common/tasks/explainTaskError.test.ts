/*
 * Runs stored error texts through `explainTaskError` and compares the key and values it would
 * translate, or the text it leaves as it is. The row with `VOICES_MISSING` also holds the order of
 * the checks: its text fits the general pattern of a refusal, too, so the voices must be looked
 * for first.
 */
import { expect, test } from 'vitest';
import { explainTaskError, VOICES_MISSING } from '.';

/**
 * Shows the key with its values behind it, in the order they are passed. Trimming removes the
 * blank that an empty `reason` would leave, as in "refusedSilently 400".
 */
const translate = (key: string, values?: object) => [key, ...Object.values(values ?? {})].join(' ').trim();

test.each([
  ['Task timed out', 'mediaTasks.ends.timedOut'],
  ['Voice clone generation failed', 'mediaTasks.ends.failed'],
  [
    'New API image generation failed (HTTP 403): No faces:\nof people',
    'mediaTasks.ends.refused 403 No faces:\nof people',
  ],
  ['Voice clone task creation failed (HTTP 400)', 'mediaTasks.ends.refusedSilently 400'],
  ['New API TTS failed (HTTP 503)', 'mediaTasks.ends.broken 503'],
  ['Please configure a sound effects model in Settings', 'mediaTasks.ends.noModel'],
  [
    `${VOICES_MISSING}: New API TTS failed (HTTP 400): Invalid voice: anna`,
    'mediaTasks.ends.noVoice Invalid voice: anna',
  ],
  ['人物太多 (HTTP 400): x', '人物太多 (HTTP 400): x'],
  ['The film has no sound', 'The film has no sound'],
  [
    'zeravurarus render failed with exit code 1\nPrepare the film\nRender frame 1/9\nRender frame 2/9\nNo room:\ndisk full\n',
    'No room:\ndisk full',
  ],
  ['zeravurarus render failed with exit code 9\n', 'mediaTasks.ends.failed'],
])('%s', (error, shown) => {
  expect(explainTaskError(error, translate)).toBe(shown);
});
