/*
 * Runs readReferences on a small canvas where one shot refers to Ann and the Inn, and checks which
 * names go along with its picture. The table varies the picture's own data and the nodes linked to
 * it, so each expected list shows what these add and which of the cast they replace.
 */
import { expect, test } from 'vitest';
import type { Cast } from '../../series/castInShot';
import { readReferences } from './references';

const light = (id: string) => ({
  id,
  label: id,
  anchorStatus: 'ready',
  anchorImageUrl: `asset://p/${id}.png`,
});
const cast = {
  characters: [{ id: 'char-ann', name: 'Ann', anchorImageUrl: 'asset://p/ann.png' }],
  locations: [{ id: 'loc-inn', name: 'Inn', timeVariants: [light('day'), light('night')] }],
} as unknown as Cast;

// One picture of a place stands for all its variants: with night.png in the prompt, the Inn does
// not come again by day. "GLOBAL Innkeeper" only begins like the Inn, so it replaces nobody.
test.each<[string, Record<string, unknown>, object[], string[]]>([
  ['only its cast', { prompt: 'Ann waits' }, [], ['Ann', 'Inn']],
  ['the place in another light', { prompt: 'Ann, see asset://p/night.png' }, [], ['night.png', 'Ann']],
  ['a person, not the place', { prompt: 'asset://p/ann.png' }, [], ['ann.png', 'Inn']],
  [
    'the place as it was drawn beside the cast',
    {},
    [{ type: 'aiImage', data: { label: 'GLOBAL Inn (storm)' } }],
    ['GLOBAL Inn (storm)', 'Ann'],
  ],
  [
    'the same picture by a link',
    {},
    [{ type: 'image', data: { label: 'My room', imageUrl: 'asset://p/night.png' } }],
    ['My room', 'Ann'],
  ],
  [
    'somebody who is called like the place',
    {},
    [{ type: 'aiImage', data: { label: 'GLOBAL Innkeeper' } }],
    ['GLOBAL Innkeeper', 'Ann', 'Inn'],
  ],
])('what goes along with the picture of a shot that names %s', (_, data, linked, names) => {
  const shots = [{ id: 's', customFields: { characterRef: 'char-ann', locationRef: 'loc-inn' } }];
  const target = { id: 'n', type: 'aiImage', data };
  const others = linked.map((node, at) => ({ id: `other${at}`, ...node }));
  const nodes = [{ id: 'board', type: 'storyboard', data: { shots } }, target, ...others];
  const edges = [
    { source: 'board', sourceHandle: 'shot-s', target: 'n' },
    ...others.map(({ id }) => ({ source: id, target: 'n' })),
  ];
  // The order counts, too: links come before the prompt, and the cast comes last.
  expect(readReferences({ nodes, edges }, cast)(target).map(({ name }) => name)).toEqual(names);
});
