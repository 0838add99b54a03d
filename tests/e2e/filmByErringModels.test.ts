/*
 * Makes a whole film while the chat doubles err, and bounds the cost of recovering: under 60
 * calls, though more than nine errors were made.
 */
import { expect, test } from 'vitest';
import { errLikeSmallModels } from '../doubles/production/errLikeSmallModels';
import { doubles, expectNothingTwice, makeFilm, openForEachFilm, WISH } from './wholeFilm';

openForEachFilm();

test('small models that err in each second call make the same film', async () => {
  const countErrors = errLikeSmallModels(doubles.gateway.chat);
  await makeFilm(WISH);
  expectNothingTwice();
  expect(countErrors()).toBeGreaterThan(9);
  expect(doubles.gateway.seen({ path: '/v1/chat/completions' }).length).toBeLessThan(60);
});
