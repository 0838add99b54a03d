/*
 * Checks what buildResumePrompt tells at each standing of a project: nothing planned, a plan
 * begun, a plan that has fallen behind, a canvas that lacks shots. Each test begins in a fresh
 * home with the project `p`, puts files there and looks at the text alone, so that `undefined`
 * means that no prompt was made.
 */
import { rmSync } from 'node:fs';
import { beforeEach, expect, test } from 'vitest';
import { getPlanArtifactSpec } from '../../../common/storyboard';
import { PLAN_TEXTS } from '../../../tests/orchestratorStudio';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { buildResumePrompt } from './buildResumePrompt';
import { keepPlanOrigin } from './planOrigins';

type Step = keyof typeof PLAN_TEXTS;

beforeEach(async () => {
  useFreshHome();
  await makeProject({ id: 'p', projectType: 'tvc' });
});

/**
 * The origin is kept once each text is on disk. A file put there without this call, as script.md
 * is further down, leaves what was written from it behind.
 */
async function write(...steps: Step[]): Promise<void> {
  for (const step of steps) {
    const { fileName } = getPlanArtifactSpec(step)!;
    putFile('p', fileName, PLAN_TEXTS[step]);
    await keepPlanOrigin('p', fileName, undefined);
  }
}

function speak(): void {
  const data = { prompt: 'Hello', resultAudioPath: 'assets/audio/a.mp3', status: 'done' };
  const nodes = [{ id: 'a', type: 'aiAudio', position: { x: 0, y: 0 }, data }];
  putFile('p', 'canvas.json', JSON.stringify({ nodes, edges: [] }));
}

const told = async (options?: { hasAnswered: boolean }, words = '好') =>
  (await buildResumePrompt('p', words, undefined, options))?.text;

test('who says that all is done hears with the next message that nothing is there', async () => {
  expect(await told()).toBeUndefined();
  expect(await told({ hasAnswered: true })).toContain('影片的规划文件和画布都还没有');
  // A film of one's own photos needs no plan.
  const cut = '<div data-composition-id="a" data-duration="9" data-width="16" data-height="9"></div>';
  const page = putFile('p', 'index.html', cut);
  expect(await told({ hasAnswered: true })).toBeUndefined();
  rmSync(page);
  // One voice on the canvas is enough: a project with a node is not empty, though it has no plan.
  speak();
  expect(await told({ hasAnswered: true })).toBeUndefined();
});

test('the same of an article', async () => {
  await makeProject({ id: 'p', pipelineKind: 'article' });
  expect(await told()).toBeUndefined();
  expect(await told({ hasAnswered: true })).toContain('article.md 还没有');
  putFile('p', 'article.md', '# 茶');
  expect(await told({ hasAnswered: true })).toBeUndefined();
});

test('a canvas with voices of their own is missing only when a film lacks nothing else', async () => {
  speak();
  await write('researcher');
  // The line break right behind assets-prompts.md shows that canvas.json is not listed: while
  // another file is not done, withoutOwnMedia drops it.
  expect(await told()).toMatch(/缺少文件: script\.md、storyboard\.md、assets-prompts\.md\n/);
  await write('viralWriter', 'storyboardMaster', 'promptMaster');
  expect(await told()).toMatch(/缺少文件: canvas\.json\n.*请从 assetGraphBuilder 开始，/);
});

test('an unfinished plan goes on with what is behind, before what is missing', async () => {
  await write('researcher', 'viralWriter', 'storyboardMaster');
  expect(await told()).toContain('请从 promptMaster 开始，');
  putFile('p', 'script.md', `${PLAN_TEXTS.viralWriter}\n\n天亮了。`);
  // storyboard.md is now behind script.md and stands before the missing assets-prompts.md in the
  // chain, so the first hit is storyboardMaster.
  expect(await told()).toContain('请从 storyboardMaster（mode: incremental，storyboard.md');
  // A later file is no reason to go back.
  await write('storyboardMaster');
  expect(await told()).toContain('请从 promptMaster 开始，');
});

test('a canvas that lacks shots of its plan is no finished one', async () => {
  await write('researcher', 'viralWriter', 'storyboardMaster', 'promptMaster');
  const row = (id: string) => `| ${id} | 厨房 |`;
  const storyboard = PLAN_TEXTS.storyboardMaster.replace(row('1'), [row('1'), row('2')].join('\n'));
  putFile('p', 'storyboard.md', storyboard);
  // Without this, promptMaster would count as behind the changed storyboard.md, and the prompt
  // would name it instead of assetGraphBuilder.
  await keepPlanOrigin('p', 'assets-prompts.md', undefined);
  const build = (...ids: string[]) => {
    const nodes = ids.map((id) => ({ id: `board-${id}`, type: 'storyboard', data: { shots: [{ id }] } }));
    // The edge is the same in both builds, so only the node of shot 2 makes the difference.
    const edges = [{ id: 'e', source: 'board-1', target: 'board-1', sourceHandle: 'shot-1' }];
    putFile('p', 'canvas.json', JSON.stringify({ nodes, edges }));
  };
  build('1');
  // The canvas is searched for missing shots only when the message speaks of going on; otherwise a
  // full set of files gives `undefined`.
  expect(await told({ hasAnswered: true }, '继续')).toContain('请从 assetGraphBuilder（mode: incremental');
  build('1', '2');
  expect(await told({ hasAnswered: true }, '继续')).toContain('规划链已完成');
});
