/*
 * Checks that a finished film counts as outdated once the picture it was made from gets other
 * bytes under the same file name. The helper stores the picture, fakes the job that made the film,
 * reads the film's state, overwrites the picture and reads again. The cases vary only the job's
 * name or its arguments.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { readMediaState, readOpenCanvas } from '../../common/canvas';
import { fingerprintOf } from '../../platform/files';
import { makeProject, putFile, useFreshHome } from '../../tests/projects';
import { taskQueueService } from '../tasks';
import { readMediaFacts } from './findHeldUp';

const SEA = 'asset://p/images/sea.png';
const FILM = {
  id: 'film',
  type: 'aiVideo',
  data: { prompt: 'Waves', status: 'done', resultVideoUrl: 'asset://p/f.mp4' },
};

beforeEach(async () => {
  useFreshHome();
  await makeProject({ id: 'p' });
});

/** How a film stands whose picture holds other bytes than it did when the film was ordered. */
async function stateAfter(change: { madeBy?: string; args?: object }) {
  // Taken before the overwrite, so that it stands for the bytes the job was given.
  const versions = [await fingerprintOf(putFile('p', 'assets/images/sea.png', 'sea'))];
  const { madeBy = 'job', args = { mediaVersions: versions } } = change;
  const data = {
    ...FILM.data,
    madeBy,
    madeFrom: { words: 'Waves', pictures: [SEA] },
    sourceImageUrls: [SEA],
  };
  // Only the id "job" leads to a task. Any other id finds none, so there are no fingerprints to
  // compare.
  const spy = vi
    .spyOn(taskQueueService, 'getTaskById')
    .mockImplementation((id) => (id === 'job' ? ({ args } as never) : undefined));
  onTestFinished(() => void spy.mockRestore());
  const read = async () => {
    const canvas = readOpenCanvas(JSON.stringify({ nodes: [{ ...FILM, data }], edges: [] }));
    const facts = await readMediaFacts({ scope: 'single', projectId: 'p' }, canvas);
    return readMediaState(canvas, facts).get('film')?.state;
  };
  const before = await read();
  // The address stays the same, so only the fingerprint can reveal the change.
  putFile('p', 'assets/images/sea.png', 'a calmer sea');
  return [before, await read()];
}

test.each<[string, Parameters<typeof stateAfter>[0], string]>([
  ['is out of date', {}, 'outdated'],
  ['has come from a job that nobody knows', { madeBy: 'other' }, 'done'],
  ['was ordered by an earlier version', { args: {} }, 'done'],
])('a film whose picture was retouched under its own name, and that %s', async (_, change, state) => {
  expect(await stateAfter(change)).toEqual(['done', state]);
});
