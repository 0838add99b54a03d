/*
 * Tells apart a shot that was never built, one whose picture was deleted on purpose and one that
 * only lacks a link. Both plan files name two shots with a picture and a film each, and the test
 * stores one canvas after another against that same plan. What counts as left out is checked
 * together with the integrity warnings.
 */
import { beforeEach, expect, test } from 'vitest';
import { deleteNodes, readOpenCanvas } from '../../common/canvas';
import { emptyShot } from '../../common/storyboard';
import { makeProject, putFile, useFreshHome } from '../../tests/projects';
import { listLeftOutShots, validateCanvasIntegrity } from '.';

beforeEach(async () => {
  useFreshHome();
  await makeProject();
});

test('a shot whose picture the user has taken away is not left out: its film is still there', async () => {
  const ids = ['S01', 'S02'];
  const rows = ids.map((id) => `| ${id} | Sea | 2 |`).join('\n');
  putFile('p1', 'storyboard.md', `### Shot List\n\n| Shot ID | Scene | Duration |\n|---|---|---|\n${rows}\n`);
  const entries = ids.flatMap((id) =>
    ['aiImage', 'aiVideo'].map((type) => `#### Shot ${id} — ${type}\n- shotId: ${id}\n- prompt: "The sea"\n`),
  );
  putFile('p1', 'assets-prompts.md', entries.join('\n'));
  const shots = ids.map((id, at) => ({ ...emptyShot(at + 1), id, shotType: 'B-roll' }));
  const nodes = [
    { id: 'board', type: 'storyboard', data: { shots } },
    ...ids.flatMap((id) => [
      { id: `${id}-image`, type: 'aiImage', data: { prompt: 'The sea' } },
      { id: `${id}-video`, type: 'aiVideo', data: { prompt: 'The sea' } },
    ]),
  ];
  // The board's handle names the shot, and the film hangs on its picture, so the board reaches it
  // only through that.
  const edges = ids.flatMap((id) => [
    { id: `${id}-1`, source: 'board', target: `${id}-image`, sourceHandle: `shot-${id}` },
    { id: `${id}-2`, source: `${id}-image`, target: `${id}-video` },
  ]);
  const leftOut = (canvas: object) => {
    putFile('p1', 'canvas.json', JSON.stringify(canvas));
    return listLeftOutShots('p1');
  };
  // The board and both nodes of S01 remain. S02 still has its row, but it has prompts and no
  // target, so it is unbegun. As one of two planned shots is begun, the canvas counts as broken
  // off.
  expect(await leftOut({ nodes: nodes.slice(0, 3), edges: edges.slice(0, 2) })).toEqual(['S02']);
  // Deleted through deleteNodes, not merely left out of the list as above, because the two must be
  // told apart.
  const { canvas } = deleteNodes(readOpenCanvas(JSON.stringify({ nodes, edges })), ['S02-image']);
  expect(await leftOut(canvas)).toEqual([]);
  const warnings = async () => (await validateCanvasIntegrity('p1')).warnings.map(({ message }) => message);
  expect(await warnings()).toEqual([]);
  // Nobody should add a second film where only the link is missing.
  expect(await leftOut({ nodes, edges: edges.slice(0, 3) })).toEqual([]);
  // Without the fourth edge S02 still leads to its picture, so it is begun, while its film stands
  // unlinked.
  expect(await warnings()).toEqual([expect.stringContaining('S02 / aiVideo 在 canvas 的节点没有连到镜头')]);
  // Who deletes a second try has not given up the film, which is still to be built.
  const again = { id: 'again', type: 'aiImage', data: { prompt: 'The sea' } };
  // Four nodes are the board, both of S01 and the picture of S02, whose film is missing from the
  // start.
  const tried = { nodes: [...nodes.slice(0, 4), again], edges: [...edges.slice(0, 3)] };
  tried.edges.push({ id: 'again', source: 'S02-image', target: 'again' });
  const left = deleteNodes(readOpenCanvas(JSON.stringify(tried)), ['again']).canvas;
  // Called only to store the canvas, which the warnings are read from.
  await leftOut(left);
  expect(await warnings()).toEqual([expect.stringContaining('S02 / aiVideo 在 canvas 无节点')]);
});
