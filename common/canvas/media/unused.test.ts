/*
 * Takes a shot off a canvas of two and checks which media nothing uses any more. The canvas before
 * and after goes through markUnused, whose marks are written into the nodes, since findUnused
 * looks at marked nodes only. It then follows the links that are left, so a marked node can still
 * be in use.
 */
import { expect, test } from 'vitest';
import { summarizeShots } from '../summarizeShots';
import { countNodes } from './countNodes';
import { readMediaState } from './readMediaState';
import { findUnused, markUnused, withoutRemovedRows } from './unused';

type Link = [source: string, target: string, handle?: string];

/** Two people in two shots, each with a picture, a film and a voice; nothing is made yet. */
function twoShots(more: Link[] = []) {
  // Each line equals the prompt of its voice, which is how a voice without a link is matched to
  // its shot.
  const shots = ['1', '2'].map((id) => ({ id, dialogue: `Line ${id}` }));
  const types = { face: 'aiImage', film: 'aiVideo', voice: 'aiAudio', cast: 'aiImage' };
  const nodes = [
    { id: 'board', type: 'storyboard', data: { shots } as Record<string, unknown> },
    ...['1', '2'].flatMap((id) =>
      Object.entries(types).map(([name, type]) => ({
        id: name + id,
        type,
        data: { prompt: name === 'voice' ? `Line ${id}` : name } as Record<string, unknown>,
      })),
    ),
    { id: 'music', type: 'aiMusic', data: { caption: 'Piano', lyrics: 'La' } as Record<string, unknown> },
  ];
  // The cast pictures lie upstream of the faces, so no link leads from a shot to them; they are
  // marked only once all their users are.
  const links: Link[] = [
    ...['1', '2'].flatMap((id): Link[] => [
      ['board', `face${id}`, `shot-${id}`],
      [`face${id}`, `film${id}`],
      [`cast${id}`, `face${id}`],
    ]),
    // The second voice has no link: its words tell whose it is.
    ['board', 'voice1', 'shot-1'],
    ['board', 'music'],
    ...more,
  ];
  return { nodes, edges: links.map(([source, target, sourceHandle]) => ({ source, target, sourceHandle })) };
}

function removeShot(canvas: ReturnType<typeof twoShots>, gone: string) {
  const shots = (canvas.nodes[0]!.data.shots as { id: string }[]).filter(({ id }) => id !== gone);
  const nodes = canvas.nodes.map((node) => (node.id === 'board' ? { ...node, data: { shots } } : node));
  const edges = canvas.edges.filter(({ sourceHandle }) => sourceHandle !== `shot-${gone}`);
  const marks = markUnused(canvas, { nodes, edges });
  return {
    nodes: nodes.map((node) => ({ ...node, data: { ...node.data, ...marks.get(node.id) } })),
    edges,
  };
}

// In the last case face1 is marked with its shot, but film2 still hangs on face2 and is in use.
// That frees face1, and then cast1, from which face1 is made; film1 and voice1 remain.
test.each<[string, string, Link[], string[]]>([
  ['the first shot goes', '1', [], ['face1', 'film1', 'voice1', 'cast1']],
  ['the second goes, with a voice that has no link', '2', [], ['face2', 'film2', 'voice2', 'cast2']],
  ['somebody in it is seen elsewhere, too', '1', [['cast1', 'face2']], ['face1', 'film1', 'voice1']],
  ['the other film ends with its picture', '1', [['face1', 'film2']], ['film1', 'voice1']],
])('what no film uses any more when %s', (_, gone, more, unused) => {
  const canvas = removeShot(twoShots(more), gone);
  expect([...findUnused(canvas)].sort()).toEqual([...unused].sort());
  const left = canvas.nodes.map(({ id }) => id).filter((id) => id !== 'board' && !unused.includes(id));
  const media = [...readMediaState(canvas).values()];
  // Nothing is made yet, so whatever is still in use must be missing, in the order of the canvas.
  expect(media.flatMap(({ id, state }) => (state === 'missing' ? id : []))).toEqual(left);
  expect(Object.values(countNodes(canvas).open).flat().sort()).toEqual([...left].sort());
  expect(summarizeShots(canvas).flatMap(({ makes }) => makes)).toHaveLength(left.length);
});

test('what was left behind is in use again once another shot leads to it', () => {
  const { nodes, edges } = removeShot(twoShots(), '1');
  const link = { source: 'board', target: 'face1', sourceHandle: 'shot-2' };
  expect([...findUnused({ nodes, edges: [...edges, link] })]).toEqual(['voice1']);
});

test('a voice whose line holds that of another shot speaks for its own alone', () => {
  const canvas = twoShots();
  const line = 'Not Line 2';
  (canvas.nodes[0]!.data.shots as { dialogue: string }[])[0]!.dialogue = line;
  canvas.nodes.find(({ id }) => id === 'voice1')!.data.prompt = line;
  expect(findUnused(removeShot(canvas, '1'))).toContain('voice1');
});

test('a voice that speaks for all shots outlives the one on whose row it hangs', () => {
  const before = twoShots();
  before.nodes.find(({ id }) => id === 'voice1')!.data.prompt = 'Line 1 Line 2';
  const shots = (before.nodes[0]!.data.shots as object[]).slice(1);
  const nodes = before.nodes.map((node) => (node.id === 'board' ? { ...node, data: { shots } } : node));
  const edges = withoutRemovedRows(before.edges, before, { nodes });
  expect(edges).toContainEqual({ source: 'board', target: 'voice1', sourceHandle: 'source' });
  const marks = markUnused(before, { nodes, edges });
  expect([...marks.keys()].sort()).toEqual(['cast1', 'face1', 'film1']);
});
