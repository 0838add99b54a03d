/*
 * Changes films that carry no record of their sources and checks which become outdated. The
 * handlers must be registered before the first patch, because they hook in the step that writes
 * the missing sources down.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { readMediaState, readOpenCanvas } from '../../common/canvas';
import { makeProject, putFile, readText, useFreshHome } from '../../tests/projects';
import { taskQueueService } from '../tasks';
import { applyCanvasPatch } from './applyCanvasPatch';
import { registerCanvasHandlers } from './registerCanvasHandlers';

beforeEach(async () => {
  useFreshHome();
  await makeProject({ id: 'old' });
  registerCanvasHandlers();
});

test('a film of an earlier version is out of date once its words or pictures change, and what no job has made never is', async () => {
  const film = (id: string, data: object = {}) => ({
    ...{ id, type: 'aiVideo', position: { x: 0, y: 0 } },
    data: { prompt: 'Sea', status: 'done', resultVideoUrl: `asset://old/videos/${id}.mp4`, ...data },
  });
  // The film "own" gets no job below, so no sources are written for it.
  const nodes = [film('a'), film('b'), film('own')];
  putFile('old', 'canvas.json', JSON.stringify({ nodes, edges: [] }));
  // The path has to equal the film's resultVideoUrl: a job counts as its maker only if its result
  // holds that same address.
  const jobs = ['a', 'b'].map((nodeId) => ({
    ...{ id: nodeId, type: 'generate-video', status: 'completed' },
    args: { projectId: 'old', nodeId },
    result: { paths: [`asset://old/videos/${nodeId}.mp4`] },
  }));
  // While the queue is not open, keepOldSources returns without doing anything.
  const spies = [
    vi.spyOn(taskQueueService, 'isOpen', 'get').mockReturnValue(true),
    vi.spyOn(taskQueueService, 'getQueue').mockReturnValue(jobs as never),
  ];
  onTestFinished(() => spies.forEach((spy) => void spy.mockRestore()));
  const change = (nodeId: string) =>
    applyCanvasPatch('old', [{ op: 'updateNode', nodeId, data: { prompt: 'Fog' } }]);
  for (const nodeId of ['a', 'own']) expect(await change(nodeId)).toMatchObject({ ok: true });
  const media = readMediaState(readOpenCanvas(readText('old', 'canvas.json')));
  // In the order of the nodes: "a" was changed, "b" was not, and "own" was changed but has no
  // sources to compare with.
  expect([...media.values()].map(({ state }) => state)).toEqual(['outdated', 'done', 'done']);
});
