/*
 * Runs tellPicture on a small canvas where one picture can be reached by two ways, first without a
 * cast and then with one. The two helpers build nodes and links with just the fields needed here.
 */
import { expect, test } from 'vitest';
import type { Cast } from '../../series/castInShot';
import { normalizeNodeData } from './normalizeNodeData';
import { tellPicture } from './tellPicture';

const picture = (id: string, prompt: string) => ({
  id,
  type: 'aiImage' as const,
  position: { x: 0, y: 0 },
  data: normalizeNodeData('aiImage', { label: id, prompt }),
});
const link = (source: string, target: string, sourceHandle = 'source') => ({
  ...{ id: `${source}-${target}`, source, target, sourceHandle, targetHandle: 'target' },
});

test('who is seen is told once, whichever ways lead there, also of the cast of a series', () => {
  const shots = [{ id: 's', description: 'Ruth and Bo at the door' }];
  const board = { ...picture('board', ''), type: 'storyboard' as const, data: { shots } };
  const canvas = {
    nodes: [
      board,
      picture('frame', 'Ruth at the door'),
      picture('Ruth', 'A woman of sixty'),
      picture('Scarf', 'Red wool'),
    ],
    edges: [
      link('board', 'frame', 'shot-s'),
      link('Scarf', 'Ruth'),
      link('Scarf', 'frame'),
      link('Ruth', 'frame'),
    ],
  };
  // Scarf leads to both Ruth and the frame, yet is told once, and ahead of Ruth, whom it helps to
  // make. The frame's own words come last, without a name.
  expect(tellPicture(canvas, 'frame', { characters: [], locations: [] })).toBe(
    'Scarf: Red wool\nRuth: A woman of sixty\nRuth at the door',
  );
  const bo = { id: 'char-bo', name: 'Bo', fixedTraits: ['a boy', 'barefoot'] };
  const cast = { characters: [bo], locations: [] } as unknown as Cast;
  // Bo has no node on the canvas, so his words come from the traits in the cast.
  expect(tellPicture(canvas, 'frame', cast)).toContain('Bo: a boy, barefoot\n');
});
