/*
 * Checks which shots are found to lack nodes, and which nodes and links they then get. The tests
 * start from a canvas whose one planned shot has media and add a second shot to its storyboard.
 * The first shot serves as the model, so the expected labels, settings and links all derive from
 * its nodes.
 */
import { expect, test } from 'vitest';
import { emptyShot } from '../../storyboard';
import type { CanvasNode } from '../CanvasDocument';
import { type Canvas, createCanvasEdge } from '../canvasText';
import { rememberWords } from '../words/keepUserWords';
import { findBareShots, layOutShots } from './layOutShots';

/**
 * Starts with a mark at which prompts are split, so it can be found as a shared ending. Of the
 * three pictures outside the model, two end in it and "A dog" does not: 2 * 2 > 3, so the new
 * picture gets it too.
 */
const STYLE = '，剪影风格。';
const node = (id: string, type: string, data: object, y = 0): CanvasNode => ({
  ...{ id, type, position: { x: 900, y }, data: { status: 'done', ...data } },
});

/** A planned shot with all that belongs to it, and a picture of somebody who is seen in it. */
function planned(): Canvas {
  const shot = { ...emptyShot(1), id: 'S01', description: 'Sea', dialogue: 'Look' };
  const url = 'asset://p/images/sea.png';
  return {
    nodes: [
      node('board', 'storyboard', { label: 'Shots', shots: [shot], customColumns: [] }),
      node('cast', 'aiImage', { label: 'Ann', prompt: `Ann${STYLE}` }),
      node('hat', 'aiImage', { label: 'Hat', prompt: `A hat${STYLE}` }),
      // In the user's own words.
      node('own', 'aiImage', { label: 'Dog', prompt: 'A dog' }),
      node('face', 'aiImage', {
        label: 'Shot 01 Image',
        prompt: `Sea${STYLE}`,
        size: '64x96',
        resultImageUrl: url,
      }),
      node('film', 'aiVideo', {
        label: 'Shot 01 Video',
        duration: 4,
        sourceImageUrls: [url],
        resultVideoUrl: 'v',
      }),
      node('voice', 'aiAudio', { label: 'Shot 01 Audio', prompt: 'Look', voice: 'calm' }),
      node('boom', 'aiSfx', { prompt: 'Waves' }, 400),
    ],
    edges: [
      ...['face', 'voice', 'boom'].map((id) => createCanvasEdge('board', id, 'shot-S01')),
      createCanvasEdge('face', 'film'),
      createCanvasEdge('cast', 'face'),
    ],
  };
}

function withShot(canvas: Canvas, words: object): Canvas {
  const [board, ...others] = canvas.nodes as [CanvasNode, ...CanvasNode[]];
  // The shot shares its id with the node "own" without a clash, as links name a shot by its
  // handle, "shot-own".
  const shots = [...(board.data.shots as object[]), { ...emptyShot(2), id: 'own', ...words }];
  return { ...canvas, nodes: [{ ...board, data: { ...board.data, shots } }, ...others] };
}

const lay = (words: object) => {
  const canvas = withShot(planned(), words);
  // Remembered from the nodes as they were before the new shot, so that this shot alone counts as
  // the user's.
  const bare = findBareShots(canvas, rememberWords(undefined, [], planned().nodes));
  let count = 0;
  const laid = layOutShots(canvas, bare, () => `new-${++count}`);
  // New nodes are appended, so those past the old length are the added ones; with nothing laid out
  // the list is empty.
  return { canvas, bare, laid, added: laid.nodes.slice(canvas.nodes.length) };
};

test('a shot of the user gets the nodes of the one beside it, with its own words, below all others', () => {
  const { canvas, bare, laid, added } = lay({ description: 'Snow', dialogue: 'Cold', cameraMovement: 'Pan' });
  expect(bare).toEqual([{ nodeId: 'board', shotId: 'own' }]);
  // The sound of waves gets no copy, as a shot has no words for that kind. In the labels "01"
  // becomes "02", padded to the old length.
  expect(added.map(({ type, data }) => [type, data])).toEqual([
    [
      'aiImage',
      { label: 'Shot 02 Image', prompt: `Snow${STYLE}`, size: '64x96', sourceImageUrls: [], status: 'idle' },
    ],
    ['aiAudio', { label: 'Shot 02 Audio', prompt: 'Cold', text: '', voice: 'calm', status: 'idle' }],
    [
      'aiVideo',
      { label: 'Shot 02 Video', prompt: 'Snow | Pan', duration: 4, sourceImageUrls: [], status: 'idle' },
    ],
  ]);
  // In the order of the old links. The one to the waves is gone, while Ann, who belongs to no
  // single shot, is linked to the new picture as well.
  expect(
    laid.edges
      .slice(canvas.edges.length)
      .map(({ source, sourceHandle, target }) => [source, sourceHandle, target]),
  ).toEqual([
    ['board', 'shot-own', 'new-1'],
    ['board', 'shot-own', 'new-2'],
    ['new-1', 'source', 'new-3'],
    ['cast', 'source', 'new-1'],
  ]);
  // The waves at y = 400 are the lowest node of the column.
  expect(Math.min(...added.map(({ position }) => position.y))).toBeGreaterThan(400);
  // A second press finds nothing to do.
  expect(layOutShots(laid, bare, () => 'again')).toBe(laid);
});

test.each<[string, object, string[]]>([
  ['nobody speaks', { description: 'Snow' }, ['aiImage', 'aiVideo']],
  ['there is only a line', { dialogue: 'Cold' }, ['aiAudio']],
  ['the film’s page draws it', { shotType: 'Graphic', description: 'Chart' }, []],
  ['the page draws it to a line', { shotType: 'Graphic', description: 'Chart', dialogue: 'Up' }, ['aiAudio']],
  ['nothing is written yet', {}, []],
])('what a new shot gets when %s', (_, words, types) => {
  const { bare, added } = lay(words);
  // A shot for which no node would be made is not reported as bare either, hence 0 or 1.
  expect([bare.length, added.map(({ type }) => type)]).toEqual([Math.min(1, types.length), types]);
});

test('what agents have planned without media stays so', () => {
  const canvas = withShot(planned(), { description: 'Title' });
  // Here the remembered nodes include the second shot, so it counts as planned.
  expect(findBareShots(canvas, rememberWords(undefined, [], canvas.nodes))).toEqual([]);
});
