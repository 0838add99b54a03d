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
  const shots = [
    { id: 'S01', description: 'Fog', dialogue: 'Still there.', duration: 3 },
    { id: 'S02', scene: 'Pier', duration: 2 },
  ];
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
      node('n', 'canvasScene', { label: 'Notes', content: 'Hard\n cuts' }),
    ],
    edges: [link('b', 'i', 'shot-S01'), link('i', 'v'), link('b', 's', 'shot-S02'), link('b', 'm')],
  };
  const open = readOpenCanvas(JSON.stringify(canvas));
  const withPrompts = outlineCanvas(open, { withPrompts: true });
  expect(withPrompts).toContain('(Fog): done, asset://p/i.png\n    prompt: fog\n  - aiVideo');
  // By the name of the field that holds them.
  expect(withPrompts).toContain('(Tune): idle\n    caption: Slow piano');
  expect(outlineCanvas(open).split('\n')).toEqual([
    'storyboard b (Storyboard)',
    '- S01, 3s: Fog “Still there.”',
    '  - aiImage i (Fog): done, asset://p/i.png',
    '  - aiVideo v (v): done, asset://p/v.mp4',
    '- S02, 2s: Pier',
    '  - aiAudio s (s): done, asset://p/s.mp3, 1.23s',
    'Of no single shot:',
    '  - aiMusic m (Tune): idle',
    '  - canvasScene n (Notes): Hard cuts',
  ]);
});
