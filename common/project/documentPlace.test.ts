/*
 * Checks how a path named at some place becomes a path from the project's folder, and which
 * episode a request lands in. Both tests share one series of two episodes.
 */
import { expect, test } from 'vitest';
import { buildEpisodeSummaries } from '../series';
import { documentPath, documentPlace } from './documentPlace';
import { type Place, placeOf, wholeSeries } from './place';

const series = { id: 'p', episodes: buildEpisodeSummaries(2, 'generic', undefined, 'now') };
const second = placeOf(series, 'ep-002');

// Only the exact name counts as shared: "/research.md" loses its slash and goes to the root, while
// "notes/research.md" stays in ep-002.
test.each<[Place, string, string]>([
  [placeOf({ id: 'p' }), './script.md', 'script.md'],
  [second, 'script.md', 'episodes/ep-002/script.md'],
  [second, 'assets.md', 'episodes/ep-002/assets.md'],
  [second, '/research.md', 'research.md'],
  [second, 'notes/research.md', 'episodes/ep-002/notes/research.md'],
  [second, 'episodes/ep-001/script.md', 'episodes/ep-001/script.md'],
  [wholeSeries('p'), 'script.md', 'script.md'],
])('%j keeps %s as %s', (place, path, relativePath) => {
  expect(documentPath(place, path)).toBe(relativePath);
  const { episodeId, path: inFolder } = documentPlace(place, path);
  // Joining the two halves again must give the same path, so the split into episode and rest loses
  // nothing.
  expect(relativePath).toBe(episodeId ? `episodes/${episodeId}/${inFolder}` : inFolder);
});

test('a request without an episode means that at work, and one for an episode that is gone means none', () => {
  expect(placeOf({ ...series, activeEpisodeId: 'ep-002' })).toEqual(second);
  expect(placeOf(series)).toMatchObject({ episodeId: 'ep-001' });
  expect(() => placeOf(series, 'ep-003')).toThrow('invalidEpisodeRoute');
});
