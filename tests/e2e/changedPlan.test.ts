/*
 * Plays through two stories of a plan changed by hand: edits made before the start must survive
 * generation, and a changed script must mark the documents after it as outdated. The changes come
 * in by three ways: files written directly, clicks on the canvas, and calls to the page's
 * appBridge. The results are read from the project's files and from the texts and badges on the
 * page.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { maker, openForEachFilm, WISH } from './wholeFilm';

/** That of the page. */
declare const appBridge: AppBridge;

openForEachFilm();

/**
 * In the order of approval. The tests cut from its front: slice(1) leaves out the research,
 * slice(2) the script as well.
 */
const PLAN = ['research.md', 'script.md', 'storyboard.md', 'assets-prompts.md', 'canvas.json'];

interface Node {
  id: string;
  type: string;
  data: Record<string, unknown>;
}

const nodes = (): Node[] => JSON.parse(readFileSync(maker.path('canvas.json'), 'utf8')).nodes;
/**
 * Finds a node by the end of its id and prefers data.size to width and height. If node or values
 * are missing, the answer is 'undefinedxundefined', which matches no expected size, so a poll goes
 * on.
 */
const sizeOf = (id: string) => {
  const { data } = nodes().find((node) => node.id.endsWith(id)) ?? {};
  return data?.size ?? `${data?.width}x${data?.height}`;
};

test('what the user changes in a plan before the start is made as he wants it', async () => {
  const { window } = maker;
  const { page } = window;
  await maker.say(WISH);
  await maker.approve('research.md');
  await window.waitFor('.interaction-bar ::-p-text(script.md)');
  // Of all that the agent has written, he keeps the title and three scenes.
  const written = readFileSync(maker.path('script.md'), 'utf8').split('\n');
  // A table row with at least eight bars counts as a scene row. The first four are the heading and
  // three scenes.
  const scenes = written.filter((line) => line.startsWith('| ') && line.split('|').length > 8).slice(0, 4);
  // The line under the heading is made from the heading itself: '| A | B |' becomes '|---|---|'.
  const story = [written[0], '', scenes[0], scenes[0]!.replace(/[^|]+/g, '---'), ...scenes.slice(1)].join(
    '\n',
  );
  // The script is waiting for approval at this point, so the documents approved next are written
  // after the shortened version is in place.
  writeFileSync(maker.path('script.md'), story);
  await maker.approve(...PLAN.slice(1));
  await maker.answer('就按这个方案');

  await maker.openNode('Shot 01 Video');
  await window.click('.right-panel button ::-p-text(480p)');
  await expect.poll(() => sizeOf('S01-video')).toBe('853x480');
  await maker.openNode('Shot 02 Image');
  // Delete goes to whatever has the focus, so the node needs it first.
  await page.focus('.react-flow__node.selected');
  await page.keyboard.press('Delete');
  await window.click('[role="dialog"] button:enabled ::-p-text(删除)');
  await expect.poll(() => nodes().some(({ id }) => id.endsWith('S02-image'))).toBe(false);

  // A new frame, as the form saves it.
  const chooseFrame = (aspectRatio: '16:9' | '9:16') =>
    window.evaluate((request) => appBridge.visualSpec.patch(request), {
      ...{ projectId: maker.projectId, patch: { aspectRatio } },
      source: 'user' as const,
    });
  // The sides swap, but the choice of 480p holds: 853x480 becomes 480x853, while the nodes left
  // alone get 720x1280.
  await chooseFrame('9:16');
  await expect
    .poll(() => ['S01-video', 'S01-image', 'S02-video', 'S03-video'].map(sizeOf))
    .toEqual(['480x853', '720x1280', '720x1280', '720x1280']);

  // The director has nothing to mend, and sends nobody.
  const before = readFileSync(maker.path('canvas.json'), 'utf8');
  await window.click('nav button ::-p-text(概览)');
  await maker.say('继续');
  await maker.answer('还是这样');
  // Compared as text, so even a rewrite with equal content would show.
  expect(readFileSync(maker.path('canvas.json'), 'utf8')).toBe(before);

  await window.click('.pipeline-bar__summary button ::-p-text(开始生成)');
  await window.waitFor('[role="dialog"] ::-p-text(“Shot 02 Video”没有连着图片)');
  await window.click('[role="dialog"] button:enabled ::-p-text(确认开始)');
  await window.waitFor('.pipeline-bar__summary ::-p-text(影片已剪好)');
  const films = nodes().filter(({ type }) => type === 'aiVideo');
  // Expects one 'done' for each video, Shot 02 included, although its picture was deleted.
  expect(films.map(({ data }) => data.status)).toEqual(films.map(() => 'done'));
  expect(nodes().some(({ id }) => id.endsWith('S02-image'))).toBe(false);
  expect([sizeOf('S01-video'), readFileSync(maker.path('script.md'), 'utf8')]).toEqual(['480x853', story]);

  // With another frame all of it would have to be made anew, until he changes his mind.
  await chooseFrame('16:9');
  await window.waitFor('.pipeline-bar__summary button ::-p-text(更新素材)');
  await chooseFrame('9:16');
  // Nothing was generated in between, so going back to the old frame must be enough to make the
  // finished film valid again.
  await window.waitFor('.pipeline-bar__summary ::-p-text(影片已剪好)');
});

test('bar, cards and agents agree on which documents follow a changed script', async () => {
  const { window } = maker;
  await maker.say(WISH);
  await maker.approve(...PLAN);
  await maker.answer('就按这个方案');
  // Takes what follows the last '--' in a sign's class names, so a class ending in '--done' gives
  // 'done'.
  const badges = () =>
    window.page.$$eval('.stage-card__badge svg', (signs) =>
      signs.map((sign) => sign.classList.value.split('--').at(-1)),
    );
  const planned = ['done', 'done', 'done', 'done', 'done', 'done'];
  await expect.poll(async () => (await badges()).slice(0, 6)).toEqual(planned);

  const script = readFileSync(maker.path('script.md'), 'utf8');
  const content = script.replace('天还没亮', '天快亮了');
  // The function runs in the page and cannot see this test's variables; the id and the text are
  // handed over as arguments.
  await window.evaluate(
    async (projectId, text) => {
      const place = { projectId, episodeId: undefined };
      // Saving comes first and is awaited, so the later stages are marked when the new script is
      // already stored.
      await appBridge.pipeline.saveStageDocument({ ...place, stageId: 'script', content: text });
      await appBridge.pipeline.markDownstreamStale({ ...place, fromStageId: 'script' });
    },
    maker.projectId,
    content,
  );
  const behind = ['done', 'done', 'done', 'stale', 'stale', 'stale'];
  await expect.poll(async () => (await badges()).slice(0, 6)).toEqual(behind);
  await window.click('.pipeline-bar__summary button ::-p-text(同步更新)');
  // The script itself is not approved again, only the three documents that come after it.
  await maker.approve(...PLAN.slice(2));
  await maker.answer('还是这样');
  await expect.poll(async () => (await badges()).slice(0, 6)).toEqual(planned);
  await window.waitFor('.pipeline-bar__summary button ::-p-text(开始生成)');
});
