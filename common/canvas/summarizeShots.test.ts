import { expect, test } from 'vitest';
import { summarizeShots } from './summarizeShots';

test('each shot is told with what is still to be made for it', () => {
  const shots = [
    { id: 's1', description: '灯塔亮起', duration: 3 },
    { id: 's2', description: '', scene: '码头', duration: 0 },
  ];
  const nodes = [
    { id: 'board', type: 'storyboard', data: { shots } },
    { id: 'picture', type: 'aiImage', data: { resultImageUrl: 'a.png' } },
    { id: 'film', type: 'aiVideo', data: {} },
    { id: 'voice', type: 'aiAudio', data: {} },
    { id: 'song', type: 'aiMusic', data: {} },
  ];
  const link = (source: string, target: string, sourceHandle = 'source') => ({
    source,
    target,
    sourceHandle,
  });
  const edges = [
    link('board', 'picture', 'shot-s1'),
    link('picture', 'film'),
    link('film', 'picture'),
    link('board', 'voice', 'shot-s2'),
  ];
  expect(summarizeShots({ nodes, edges })).toEqual([
    { title: '灯塔亮起', seconds: 3, makes: ['film'] },
    { title: '码头', seconds: undefined, makes: ['voice'] },
    { makes: ['music'] },
  ]);
  expect(summarizeShots({ nodes: 'none', edges: null })).toEqual([]);
});
