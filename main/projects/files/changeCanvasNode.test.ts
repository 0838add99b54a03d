/*
 * Checks how changes to single canvas nodes are gathered and ordered around the canvas lock. One
 * test piles up hundreds of changes behind a held lock, the other puts a save between changes;
 * both then look at what was stored or seen.
 */
import { expect, test } from 'vitest';
import { makeProject, putFile, readText, useFreshHome } from '../../../tests/projects';
import { changeCanvasNode } from './changeCanvasNode';
import { withCanvasLock } from './changeFiles';

test('changes that come together are all there, in their order, and one that fails takes no other with it', async () => {
  useFreshHome();
  await makeProject();
  const nodes = Array.from({ length: 300 }, (_, at) => ({
    id: `n${at}`,
    type: 'aiImage',
    data: { said: '' },
  }));
  putFile('p1', 'canvas.json', JSON.stringify({ nodes, edges: [] }));
  const say = (nodeId: string, word: string) =>
    changeCanvasNode({ projectId: 'p1', nodeId }, (node) => ({
      ...node,
      data: { ...node.data, said: `${node.data.said}${word}` },
    }));
  const broken = () => {
    throw new Error('broken');
  };

  let waiting: Promise<unknown>[] = [];
  // While this holds the lock none of the changes can start, so they gather behind it.
  await withCanvasLock('p1', async () => {
    waiting = [
      ...nodes.map(({ id }) => say(id, 'a')),
      changeCanvasNode({ projectId: 'p1', nodeId: 'n0' }, broken),
      changeCanvasNode({ projectId: 'p1', nodeId: 'n0' }, () => undefined),
      say('gone', 'a'),
      ...nodes.map(({ id }) => say(id, 'b')),
    ];
  });
  const ends = await Promise.allSettled(waiting);
  const values = ends.map((end) => (end.status === 'fulfilled' ? end.value : end.reason.message));
  // Places 300 to 302 are the odd ones: a change that throws rejects alone, while one that answers
  // nothing and one for an unknown node give false.
  expect(values.slice(300, 303)).toEqual(['broken', false, false]);
  expect(values.filter((value) => value === true)).toHaveLength(600);
  const stored = JSON.parse(readText('p1', 'canvas.json'));
  // A lost change would leave "a" or "b" somewhere, and a wrong order "ba".
  expect(new Set(stored.nodes.map(({ data }: { data: { said: string } }) => data.said))).toEqual(
    new Set(['ab']),
  );
});

test('no change overtakes a save that was asked for before it', async () => {
  useFreshHome();
  await makeProject();
  const write = (word: string) =>
    putFile(
      'p1',
      'canvas.json',
      JSON.stringify({ nodes: [{ id: 'n', type: 'note', data: { word } }], edges: [] }),
    );
  write('first');
  const seen: unknown[] = [];
  // Notes the word it finds and answers nothing, so it never writes.
  const look = () =>
    changeCanvasNode({ projectId: 'p1', nodeId: 'n' }, ({ data }) => {
      seen.push(data.word);
      return undefined;
    });
  // The save becomes the last in line, so the two looks after it cannot join those before it and
  // must read what it wrote.
  await Promise.all([look(), look(), withCanvasLock('p1', async () => write('saved')), look(), look()]);
  expect(seen).toEqual(['first', 'first', 'saved', 'saved']);
});
