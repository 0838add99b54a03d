/*
 * Makes a whole film while one request in ten to the gateway fails in varying ways, and checks
 * that nothing is ordered twice.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { doubles, expectNothingTwice, makeFilm, maker, openForEachFilm, refused } from './wholeFilm';

openForEachFilm();

test('a film is made for an English wish, and all the same when the gateway fails one call in ten', async () => {
  const { gateway } = doubles;
  gateway.disturb = (request) => {
    if (gateway.requests.length % 10 !== 0) return undefined;
    // The size of this set picks the next refusal: odd gives 503 with a reason, even gives 429.
    // Refused GETs count too, though they are reset.
    refused.add(request);
    if (request.method === 'GET') return { reset: true };
    // Behind a page instead of a reason the order might have been taken.
    return refused.size % 2 ? { status: 503, json: { error: { message: 'No channel' } } } : { status: 429 };
  };
  await makeFilm('Make a 5-second film: a lighthouse by the sea');
  expect(readFileSync(maker.path('script.md'), 'utf8')).toMatch(/^# lighthouse by the sea\n/);
  expect(refused.size).toBeGreaterThan(3);
  expectNothingTwice();
});
