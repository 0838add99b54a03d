/*
 * Checks how open nodes are told to an agent: kinds in a fixed order, pictures behind their
 * references, and a prompt where the agent works by it.
 */
import { expect, test } from 'vitest';
import type { CanvasEdge, CanvasNode } from '../../../common/canvas';
import { describeOpenNodes } from './describeOpenNodes';

const node = (id: string, type: string, data = {}): CanvasNode => ({
  ...{ id, type, position: { x: 0, y: 0 }, data: { label: id.toUpperCase(), ...data } },
});
const link = (source: string, target: string) =>
  ({ id: `${source}-${target}`, source, target }) as CanvasEdge;

test('open nodes are listed in the order of their orders, also when pictures lead to each other', () => {
  const nodes = [
    node('film', 'aiVideo'),
    { ...node('board', 'storyboard'), data: {} },
    node('opening', 'aiImage'),
    node('frame', 'aiImage'),
    node('cast', 'aiImage', { status: 'error' }),
    node('made', 'aiImage', { resultImageUrl: 'a.png' }),
    node('boom', 'aiSfx', { prompt: 'A door slams' }),
    node('song', 'aiMusic'),
  ];
  const row = { ...link('board', 'opening'), sourceHandle: 'shot-s1' };
  // Frame and cast lead to each other. Frame is taken up first, so its source cast goes before it;
  // made is not among the open ids and does not count.
  const edges = [row, link('cast', 'frame'), link('made', 'frame'), link('frame', 'cast')];
  const open = ['film', 'opening', 'frame', 'cast', 'boom', 'song'];
  expect(describeOpenNodes({ nodes, edges }, open).split('\n').slice(1)).toEqual([
    '- aiImage cast (CAST)',
    '- aiImage frame (FRAME)',
    // Somebody in its shot may be seen in the others.
    '- aiImage opening (OPENING)',
    '- aiVideo film (FILM)',
    '- aiSfx boom (BOOM): A door slams',
  ]);
  // Music is not among the kinds listed, so song alone gives no lines, and then the heading is
  // left out too.
  expect(describeOpenNodes({ nodes, edges }, ['song'])).toBe('');
});
