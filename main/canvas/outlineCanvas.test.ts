/*
 * Compares the text outline of small canvases with what is expected, line by line or by pattern.
 * The first test covers the wording of shots, states, media, prompts and notes; the second covers
 * under which shot a node is told when several lead to it, and the addresses of media that were
 * brought in.
 */
import { expect, test } from 'vitest';
import { readOpenCanvas } from '../../common/canvas';
import { outlineCanvas } from './outlineCanvas';

const node = (id: string, type: string, data: object) => ({ id, type, position: { x: 0, y: 0 }, data });
const link = (source: string, target: string, sourceHandle = 'source') => ({
  id: `${source}-${sourceHandle}-${target}`,
  source,
  target,
  sourceHandle,
});

test('a canvas is told shot by shot, with what an agent needs to change or to cut it', () => {
  // S01 is told by its description. S02 has none, so its scene stands in.
  const shots = [
    { id: 'S01', description: 'Fog', dialogue: 'Still there.', duration: 3 },
    { id: 'S02', scene: 'Pier', duration: 2, shotType: 'Graphic' },
  ];
  // The film "v" has no link from the board and belongs to S01 only through the picture "i". The
  // music is linked from the board, but by a handle that names no shot, so it ends up among the
  // others. The duration 1.234 is rounded to 1.23.
  const canvas = {
    nodes: [
      node('b', 'storyboard', { label: 'Storyboard', shots }),
      node('m', 'aiMusic', { label: 'Tune', caption: 'Slow piano', status: 'idle' }),
      node('i', 'aiImage', {
        label: 'Fog',
        prompt: 'fog',
        status: 'done',
        resultImageUrl: 'asset://p/i.png',
      }),
      node('v', 'aiVideo', { status: 'done', resultVideoUrl: 'asset://p/v.mp4' }),
      node('s', 'aiAudio', { status: 'done', resultAudioPath: 'asset://p/s.mp3', resultDuration: 1.234 }),
      node('n', 'canvasScene', { label: 'Notes', content: 'Hard cuts\nMay\t\t1.8' }),
    ],
    edges: [link('b', 'i', 'shot-S01'), link('i', 'v'), link('b', 's', 'shot-S02'), link('b', 'm')],
  };
  const open = readOpenCanvas(JSON.stringify(canvas));
  const withPrompts = outlineCanvas(open, { withPrompts: true });
  // The film has no prompt, so no line of words follows it.
  expect(withPrompts).toContain('(Fog): done, asset://p/i.png\n    prompt: fog\n  - aiVideo');
  // By the name of the field that holds them.
  expect(withPrompts).toContain('(Tune): empty\n    caption: Slow piano');
  // The note keeps its line break and tabs, so splitting the text makes two entries of this one
  // node.
  expect(outlineCanvas(open).split('\n')).toEqual([
    'storyboard b (Storyboard)',
    '1. S01, 3s: Fog “Still there.”',
    '  - aiImage i (Fog): done, asset://p/i.png',
    '  - aiVideo v (v): done, asset://p/v.mp4',
    '2. S02, 2s, Graphic: Pier',
    '  - aiAudio s (s): done, asset://p/s.mp3, 1.23s',
    'Of no single shot:',
    '  - aiMusic m (Tune): empty',
    '  - canvasScene n (Notes): Hard cuts',
    'May\t\t1.8',
  ]);
});

test('what another shot leads to is told with that one; media that were brought have their addresses', () => {
  const nodes = [
    node('b', 'storyboard', { shots: [{ id: 'S01' }, { id: 'S02' }] }),
    ...['i1', 'i2'].map((id) => node(id, 'aiImage', { prompt: id })),
    ...['v1', 'v2'].map((id) => node(id, 'aiVideo', { prompt: id })),
    node('logo', 'image', { imageUrl: 'asset://p/logo.png' }),
    node('clip', 'video', { videoUrl: 'asset://p/clip.mp4' }),
    node('talk', 'audio', { audioUrl: 'asset://p/talk.mp3' }),
  ];
  const rows = [link('b', 'i1', 'shot-S01'), link('b', 'i2', 'shot-S02')];
  // "i1" leads to "i2", but S02 has "i2" as its own target, so it must not be told under S01.
  const edges = [...rows, link('i1', 'i2'), link('i1', 'v1'), link('i2', 'v2')];
  const told = outlineCanvas(readOpenCanvas(JSON.stringify({ nodes, edges })));
  // The s flag lets the dots cross line breaks, so this checks the order over the whole text.
  expect(told).toMatch(/1\. S01.* i1 .* v1 .*2\. S02.* i2 .* v2 /s);
  // Without that flag each dot stays in its line: the three addresses must end three successive
  // lines, the last of them ending the outline.
  expect(told).toMatch(/logo.png\n.*clip.mp4\n.*talk.mp3$/);
});
