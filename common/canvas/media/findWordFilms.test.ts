/*
 * Checks which films findWordFilms names as coming out of words alone. Each case lays out a small
 * canvas, has readFilmPress pick the media to make from its state, and compares the names.
 */
import { expect, test } from 'vitest';
import { findWordFilms } from './findWordFilms';
import { readFilmPress } from './readFilmPress';
import { readMediaState } from './readMediaState';

const node = (id: string, type: string, data: object = {}) => ({ id, type, data: { prompt: id, ...data } });
const link = (source: string, target: string) => ({ source, target });
const board = (removedMedia: string[] = []) => node('board', 'storyboard', { shots: [], removedMedia });
const media = [node('one', 'aiVideo'), node('two', 'aiVideo'), node('picture', 'aiImage')];

// In the first case `one` has a picture and `two` has none, so `two` was not planned that way.
// Where no film has a picture the list stays empty, unless the board records a removed one.
test.each<[string, object[], object[], string[]]>([
  ['one has lost its picture', [board(), ...media], [link('picture', 'one')], ['two']],
  ['its shot leads to it', [board(), ...media], [link('picture', 'one'), link('board', 'two')], []],
  [
    'its shot leads to it, and has lost its picture',
    [board(['S01 aiImage']), ...media],
    [link('picture', 'one'), { ...link('board', 'two'), sourceHandle: 'shot-S01' }],
    ['two'],
  ],
  ['it has a picture of its own', [board(), node('two', 'aiVideo', { sourceImageUrls: ['a'] })], [], []],
  ['all were planned so', [board(), ...media], [], []],
  ['the only picture was deleted', [board(['S01 aiImage']), media[0]!], [], ['one']],
  [
    'it is made already',
    [board(), ...media.slice(1), node('one', 'aiVideo', { resultVideoUrl: 'v' })],
    [link('picture', 'two')],
    [],
  ],
])('films that words alone would make are named: %s', (_, nodes, edges, names) => {
  const canvas = { nodes, edges };
  expect(findWordFilms(canvas, readFilmPress(readMediaState(canvas)).media)).toEqual(names);
});
