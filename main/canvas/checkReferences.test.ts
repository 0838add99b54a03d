/*
 * Runs the reference check on small canvases in which shot S02 leads to a picture whose prompt
 * names Ruth. The cases vary which portraits exist, how they are linked and what the frame was
 * last made of. Messages are compared where wording matters, and elsewhere the number or code of
 * the warnings.
 */
import { expect, test } from 'vitest';
import type { Cast } from '../../common/series';
import { checkReferences } from './checkReferences';

const picture = (id: string, label: string, data = {}) => ({ id, type: 'aiImage', data: { label, ...data } });
const shots = ['S01', 'S02'].map((id) => ({ id, description: 'Ruth waits' }));
const board = { id: 'board', type: 'storyboard', data: { shots } };
/**
 * It has a prompt but no result yet; the check passes over pictures that are done or being
 * generated.
 */
const frame = picture('frame', 'Shot 02 Image', { prompt: 'Ruth at the stove' });
const row = { id: 'row', source: 'board', sourceHandle: 'shot-S02', target: 'frame' };
const link = (source: string, target = 'frame') => ({ id: `${source}-${target}`, source, target });
const ruth = picture('ruth', 'GLOBAL Character Ruth', { resultImageUrl: 'ruth.png' });

// A portrait's name is what its label keeps without words such as "GLOBAL" and "Character", up to
// a bracket. So "GLOBAL Ruth (old)" counts as Ruth too, and a link from either portrait is enough.
test.each<[string, object[], object[], boolean]>([
  ['nothing leads from her picture', [ruth], [], true],
  ['it is linked', [ruth], [link('ruth')], false],
  [
    'it leads there by way of another',
    [ruth, picture('s1', 'Shot 01')],
    [link('ruth', 's1'), link('s1')],
    false,
  ],
  ['one of two of her does', [ruth, picture('old', 'GLOBAL Ruth (old)')], [link('old')], false],
  ['the label names nobody', [picture('any', 'GLOBAL Character Reference')], [], false],
  ['somebody else is meant', [picture('truth', 'GLOBAL Character Ruthless')], [], false],
])('a shot of Ruth when %s', (_, portraits, edges, isMissing) => {
  const found = checkReferences({ nodes: [board, frame, ...portraits], edges: [row, ...edges] });
  const told = isMissing ? [expect.stringMatching(/“Shot 02 Image”.*“Ruth”.*“GLOBAL Character Ruth”/)] : [];
  expect(found.map(({ message }) => message)).toEqual(told);
});

test.each([
  ['Ruth at the stove', 0],
  // It will be made again.
  ['An empty kitchen', 1],
])('a picture that was made of “%s”', (words, count) => {
  // These words are held against the prompt "Ruth at the stove": the same words leave the picture
  // done, others make it due again, so the missing link matters.
  const made = { ...frame.data, status: 'done', resultImageUrl: 'frame.png', madeFrom: { words } };
  const nodes = [board, { ...frame, data: made }, ruth];
  expect(checkReferences({ nodes, edges: [row] })).toHaveLength(count);
});

test('the cast of a series needs no link, but room', () => {
  const member = { id: 'char-ruth', name: 'Ruth', anchorImageUrl: 'ruth.jpg' };
  const cast = { characters: [member], locations: [] } as unknown as Cast;
  const others = ['a', 'b', 'c', 'd'].map((id) => picture(id, id, { resultImageUrl: `${id}.png` }));
  // Ruth takes a place without a link: with three linked pictures that makes four, which fit,
  // while with four she is the fifth and is left behind.
  const check = (count: number) =>
    checkReferences(
      {
        nodes: [board, frame, picture('ruth', 'GLOBAL Ruth'), ...others],
        edges: [row, ...others.slice(0, count).map(({ id }) => link(id))],
      },
      cast,
    );
  expect(check(3)).toEqual([]);
  expect(check(4)).toMatchObject([
    { code: 'reference_left_behind', message: expect.stringMatching(/Ruth$/) },
  ]);
});
