/*
 * Pins down what the director is told about a film's progress, with describeFilm for a film that
 * has no shots and describeNextPress for one with a canvas. Each test writes canvas, page and
 * export files into a fresh project and matches the resulting Chinese sentences. Where the age of
 * a file matters, its time is set by hand. Runs are handed in through listRuns, so a test decides
 * which ones failed, finished or still go on.
 */
import { utimesSync } from 'node:fs';
import { beforeEach, expect, test } from 'vitest';
import type { WorkflowRunSummary } from '../../../common/workflow';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { describeFilm, describeNextPress } from './describeFilm';

const node = (id: string, data: object) => ({
  ...{ id, type: 'aiVideo', position: { x: 0, y: 0 } },
  data: { label: id, prompt: id, model: 'm', ...data },
});

beforeEach(async () => {
  useFreshHome();
  await makeProject({ id: 'p' });
});

/** A new film on the canvas, behind an older cut; another is still to be made, and one has no words. */
function putCanvas(open: object[]) {
  // Done and with its file on disk, so nothing has to be generated for it. The page below does not
  // use it, which puts the canvas ahead of the cut.
  const made = node('sea', { status: 'done', resultVideoUrl: 'asset://p/videos/sea.mp4' });
  const shots = [{ id: 's1' }];
  const board = { id: 'board', type: 'storyboard', position: { x: 0, y: 0 }, data: { shots } };
  const edges = [{ id: 'e', source: 'board', sourceHandle: 'shot-s1', target: 'blank' }];
  putFile('p', 'canvas.json', JSON.stringify({ nodes: [board, made, ...open], edges }));
  putFile('p', 'assets/videos/sea.mp4');
  const page = '<div data-composition-id="a" data-duration="1" data-width="2" data-height="2"></div>';
  // One second after the epoch, so the page is far older than the canvas and the video written
  // just before.
  utimesSync(putFile('p', 'index.html', page), 1, 1);
}
const run = (status: string, errors: string[]) =>
  ({
    workflowId: 'video-production-generate',
    status,
    errors,
    plan: { projectId: 'p' },
  }) as WorkflowRunSummary;
/**
 * Runs reach the code in the order of the arguments, and with none the list is empty.
 */
const tell = (...runs: WorkflowRunSummary[]) =>
  describeNextPress({ projectId: 'p', listRuns: async () => runs });

test('of a film without shots the director knows its cut, and whether a film shows it', async () => {
  const tellFilm = () => describeFilm({ projectId: 'p', listRuns: async () => [] });
  expect(await tellFilm()).toBeUndefined();
  const page = '<div data-composition-id="a" data-duration="12" data-width="2" data-height="2"></div>';
  // Page at second 10, export at second 20 below: a film counts as current once it is the younger
  // of the two.
  utimesSync(putFile('p', 'index.html', page), 10, 10);
  expect(await tellFilm()).toMatch(/^剪好的影片长 12 秒。影片已剪好，最新的成片还没有渲染/);
  utimesSync(putFile('p', 'exports/final.mp4'), 20, 20);
  expect(await tellFilm()).toBe('剪好的影片长 12 秒。成片已是最新。');
  // The missing file is told instead of the render hint, because describeCut looks for lost files
  // before it compares ages.
  putFile('p', 'index.html', page.replace('><', '><video src="assets/videos/gone.mp4"></video><'));
  expect(await tellFilm()).toContain('gone.mp4');
});

test('the director knows all that stands between a canvas and its film', async () => {
  putCanvas([node('fog', {}), node('blank', { prompt: '' })]);
  const told = await tell(run('failed', ['余额不足']), run('completed', []));
  expect(told).toContain('“补齐素材”');
  expect(told).toContain('还没有剪进影片');
  expect(told).toContain('“blank”：还没写内容');
  expect(told).toContain('上一次生成失败了：余额不足');
  // What was ordered by hand gets into the film by no run.
  putCanvas([node('fog', { status: 'generating' })]);
  // The full stop right after the count shows that no promise of an automatic cut is made without
  // a running run.
  expect(await tell()).toMatch(/^正在生成 1 个素材。/);
  expect(await tell(run('running', []))).toMatch(/^正在生成 1 个素材，做好后会自动剪进影片。/);
  putCanvas([]);
  const next = await tell(run('completed', []), run('failed', ['余额不足']));
  // The pattern is tied to both ends, so a note about the older failure after the completed run
  // would break it.
  expect(next).toMatch(/^没有素材要生成.*videoEditor 剪进去。$/);
});
