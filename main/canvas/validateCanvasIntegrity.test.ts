/*
 * Runs the integrity check of a canvas against small plans and canvases written as text. Nearly
 * every test puts the plan and the canvas in place as files and then asks
 * `validateCanvasIntegrity`; the one about speakers calls `checkCanvasIntegrity` directly, because
 * there the flag itself is under test. Most results are boiled down to codes with their shot and
 * type, and the order of the warnings is compared too.
 */
import { beforeEach, expect, test } from 'vitest';
import { makeProject, putFile, useFreshHome } from '../../tests/projects';
import { formatCanvasIntegrityFeedback, validateCanvasIntegrity } from '.';
import { checkCanvasIntegrity } from './checkCanvasIntegrity';

// What one test stores must not be found by the next: several of them depend on a plan file being
// absent.
beforeEach(async () => {
  useFreshHome();
  await makeProject();
});

/**
 * The plan has no version heading, and its shots are then reported under VERSION_001, which is the
 * heading that `assets` writes.
 */
const storyboard = `
| Shot ID | Time | Shot Type |
| --- | --- | --- |
| S01 | 0-8s | A-roll |
| S02 | 8-9s | Insert |
`;
const assets = (...entries: string[]) => `## 1. VERSION_001\n\n${entries.join('\n')}`;
/**
 * An empty prompt still leaves the quotes in place, so the entry is read as one whose prompt is
 * empty.
 */
const entry = (shot: string, type: string, prompt = 'Tea', role = 'shot') =>
  `#### Shot ${shot} — ${type}\n- shotId: ${shot}\n- role: ${role}\n- prompt: "${prompt}"\n`;
/**
 * The id `board` is what the edges name as their source. The parent `group` is on the canvas only
 * in the test about versions.
 */
const shots = (...ids: string[]) => ({
  id: 'board',
  type: 'storyboard',
  parentId: 'group',
  data: { shots: ids.map((id) => ({ id })) },
});
const putCanvas = (nodes: object[], edges: object[] = [], folder = '') =>
  putFile('p1', `${folder}canvas.json`, JSON.stringify({ nodes, edges }));
/**
 * A warning without a shot or a type keeps its bare code, as `shot_count_mismatch` does; the trim
 * takes off the blank left behind it.
 */
const codes = async () =>
  (await validateCanvasIntegrity('p1')).warnings.map(({ code, context }) =>
    `${code} ${[context?.shotId, context?.assetType].filter(Boolean).join(' ')}`.trim(),
  );

test('a canvas that holds its plan has no warning', async () => {
  putFile('p1', 'storyboard.md', storyboard);
  putFile(
    'p1',
    'assets-prompts.md',
    assets(entry('S01', 'aiVideo'), entry('S02', 'aiImage', 'Tea', 'firstFrame')),
  );
  // The film has no edge from the storyboard and is found for S01 only by way of `i1`, whose own
  // prompt is not in the plan.
  const nodes = [
    shots('S01', 'S02'),
    { id: 'i1', type: 'aiImage', data: { prompt: 'Pot' } },
    { id: 'i2', type: 'aiImage', data: { prompt: 'Tea' } },
    { id: 'v', type: 'aiVideo', data: { prompt: 'Tea', label: 'Shot 01 Video', errorMessage: '余额不足' } },
  ];
  const edges = [
    { source: 'board', sourceHandle: 'shot-S01', target: 'i1' },
    { source: 'board', sourceHandle: 'shot-S02', target: 'i2' },
    { source: 'i1', target: 'v' },
  ];
  // Nodes without a label are listed under their id, and the film counts as idle although its last
  // order failed.
  putCanvas(nodes, edges);
  expect(await validateCanvasIntegrity('p1')).toEqual({
    ...{ warnings: [], summary: '无 warning' },
    nodes: { storyboard: 1, aiImage: { idle: 2 }, aiVideo: { idle: 1 } },
    open: { aiImage: { i1: 'i1', i2: 'i2' }, aiVideo: { v: 'Shot 01 Video' } },
    failed: { v: '余额不足' },
  });
  // The first frame was drawn again, and the film starts from the new one.
  const night = { id: 'night', type: 'aiImage', data: { prompt: 'Tea' } };
  // The way from S01 to the film now has one more step: board, `i1`, `night`, `v`.
  putCanvas(
    [...nodes, night],
    [...edges.slice(0, 2), { source: 'i1', target: 'night' }, { source: 'night', target: 'v' }],
  );
  expect(await codes()).toEqual([]);
  // Only the edge from S01 to `i1` is left. The film is no longer reached from S01 nor `i2` from
  // S02, although both nodes still hold the planned words.
  putCanvas(nodes, edges.slice(0, 1));
  expect(await codes()).toEqual([
    'missing_prompt_node S01 aiVideo',
    'missing_prompt_node S02 aiImage',
    'missing_first_frame_edge S02',
  ]);
});

test('media of the film that nobody can make are named, and what lies beside it is not', async () => {
  // The music is named although no edge leads to it, while the picture without an edge counts as
  // lying beside the film.
  const nodes = [
    shots('S01'),
    { id: 'v', type: 'aiVideo', data: { label: 'S01 Video' } },
    { id: 'm', type: 'aiMusic', data: { caption: 'Calm' } },
    { id: 'cover', type: 'aiImage', data: {} },
  ];
  putCanvas(nodes, [{ source: 'board', sourceHandle: 'shot-S01', target: 'v' }]);
  const { warnings } = await validateCanvasIntegrity('p1');
  const told = warnings.find(({ code }) => code === 'empty_nodes')?.message;
  expect(told).toContain('“S01 Video”（v）、m');
  expect(told).not.toContain('cover');
});

test('missing and surplus shots, empty prompts and unreadable files are told', async () => {
  // The board has S01, S03 and S04, the plan S01 and S02: one shot is missing, two are surplus,
  // and three against two also gives the count mismatch.
  putCanvas([shots('S01', 'S03', 'S04')]);
  expect(await codes()).toEqual(['parse_storyboard_failed', 'parse_assets_prompts_failed']);
  putFile('p1', 'storyboard.md', storyboard);
  putFile('p1', 'assets-prompts.md', assets(entry('S01', 'aiSfx', '')));
  expect(await codes()).toEqual([
    'shot_id_mismatch S02',
    'shot_id_mismatch S03',
    'shot_id_mismatch S04',
    'shot_count_mismatch',
    'empty_prompt_in_assets S01 aiSfx',
    'missing_prompt_node S01 aiSfx',
  ]);
});

test('a picture book needs no plan', async () => {
  // There are no plan files here either, but without a storyboard node their absence is not told.
  putCanvas([{ id: 'page', type: 'aiImage', data: { prompt: 'A hare' } }]);
  expect(await codes()).toEqual([]);
});

test('a shot that was taken out on the canvas is not missed', async () => {
  putFile('p1', 'storyboard.md', storyboard);
  putFile('p1', 'assets-prompts.md', assets(entry('S01', 'aiVideo'), entry('S02', 'aiImage')));
  // `removedShot` on the picture accounts for S02, which the plan still has and the board does
  // not.
  const nodes = [
    shots('S01'),
    { id: 'i', type: 'aiImage', data: { prompt: 'Tea', removedShot: 'S02' } },
    { id: 'v', type: 'aiVideo', data: { prompt: 'Tea' } },
  ];
  putCanvas(nodes, [{ source: 'board', sourceHandle: 'shot-S01', target: 'v' }]);
  expect(await codes()).toEqual([]);
});

test('who speaks to the camera needs neither film nor first frame of his own', () => {
  const assetsPrompts = assets(entry('S01', 'aiVideo'), entry('S02', 'aiVideo'));
  const needsFirstFrame = { customFields: { needsFirstFrame: 'true' } };
  const board = { id: 'board', type: 'storyboard', data: { shots: [{ id: 'S01', ...needsFirstFrame }] } };
  // S02 is filtered out because it is missing from this board and would add warnings of its own.
  const check = (hasSpeaker: boolean) =>
    checkCanvasIntegrity({ canvas: { nodes: [board], edges: [] }, storyboard, assetsPrompts, hasSpeaker })
      .filter(({ context }) => context?.shotId === 'S01')
      .map(({ code }) => code);
  expect(check(true)).toEqual([]);
  // Without cloud storage he is filmed like anybody.
  expect(check(false)).toEqual(['missing_prompt_node', 'missing_first_frame_edge']);
});

test('versions are named by a label above the storyboard', async () => {
  putFile('p1', 'storyboard.md', `### VERSION_002\n${storyboard}`);
  putFile('p1', 'assets-prompts.md', '');
  // The group is its own parent, so a search upwards for the label must not go round for ever. The
  // version is read from a longer label.
  const group = { id: 'group', type: 'nodeGroup', parentId: 'group', data: { label: 'VERSION_002 night' } };
  putCanvas([group, shots('S01', 'S02')]);
  expect(await codes()).toEqual([]);
});

test('the feedback names ten; an episode is compared with its own plan', async () => {
  await makeProject({}, 2);
  expect((await validateCanvasIntegrity('p1')).warnings).toMatchObject([{ code: 'integrity_skipped' }]);
  putFile('p1', 'episodes/ep-002/storyboard.md', storyboard);
  putFile('p1', 'episodes/ep-002/assets-prompts.md', '');
  // Twelve surplus shots and one count mismatch make the 13 warnings.
  const ids = Array.from({ length: 12 }, (_, index) => `X${index}`);
  putCanvas([shots('S01', 'S02', ...ids)], [], 'episodes/ep-002/');
  const report = await validateCanvasIntegrity('p1', { episodeIdHint: 'ep-002' });
  expect(report.summary).toBe('13 项 warning');
  const lines = formatCanvasIntegrityFeedback(report).split('\n');
  // Heading, blank line, ten items, blank line and closing line make 14; the three further
  // warnings are only counted.
  expect(lines).toHaveLength(14);
  expect(lines[2]).toBe(
    '1. [shot_id_mismatch] [VERSION_001 / X0] VERSION_001 canvas 多出 shot X0（storyboard 无此镜）',
  );
});
