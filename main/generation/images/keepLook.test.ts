/*
 * Checks, with a canvas and picture files in a fresh project, when a node's present picture is
 * handed on as a reference for its redrawing. One graph serves every case, and the nodes asked
 * about differ in what decides the answer.
 */
import { expect, test } from 'vitest';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { findOldLook } from './keepLook';

test('a picture that others show goes along when its words have changed', async () => {
  useFreshHome();
  const { id: projectId } = await makeProject();
  const url = (name: string) => `asset://${projectId}/images/${name}.png`;
  const picture = (id: string) => ({
    id,
    type: 'aiImage',
    position: { x: 0, y: 0 },
    data: { prompt: 'x', resultImageUrl: url(id), madeFrom: { words: 'a red apron' } },
  });
  const nodes = [
    { id: 'board', type: 'storyboard', position: { x: 0, y: 0 }, data: { shots: [{ id: 'S01' }] } },
    ...['mei', 'frame', 'next', 'last', 'gone'].map(picture),
  ];
  const link = (source: string, target: string, sourceHandle = 'source') => ({
    ...{ id: `${source}-${target}`, source, target, sourceHandle },
  });
  // `frame` starts shot S01 and `next` follows from it, so both are refused although each leads to
  // a picture; `last` is there to make `next` such a case.
  const edges = [
    link('board', 'frame', 'shot-S01'),
    ...[link('mei', 'frame'), link('gone', 'frame'), link('frame', 'next'), link('next', 'last')],
  ];
  putFile(projectId, 'canvas.json', JSON.stringify({ nodes, edges }));
  // `gone` is linked just like `mei` but gets no file, so locating its picture fails.
  for (const name of ['mei', 'frame', 'next']) putFile(projectId, `assets/images/${name}.png`);
  const find = (nodeId: string, words = 'a green apron') => findOldLook({ projectId, nodeId }, words);
  expect(await find('mei')).toBe(url('mei'));
  // Who changes no word wants another picture.
  expect(await find('mei', 'a red apron')).toBeUndefined();
  for (const nodeId of ['frame', 'next', 'gone']) expect(await find(nodeId)).toBeUndefined();
});
